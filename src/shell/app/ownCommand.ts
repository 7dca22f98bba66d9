/** How the system can start this program again. */
export interface OwnCommand {
  /** Names the program's entries in the system. Each user data directory has entries of its own. */
  id: string;
  /** The program's name for the user. */
  name: string;
  words: string[];
  /** What has to be in the environment, so that the same user data is used. */
  variables: Record<string, string>;
}

/** Leaves out links and options, which were meant for one start only: an old sign-in link would be opened again. */
export function wordsOfThisStart({ execPath, execArgv, argv } = process): string[] {
  return [execPath, ...execArgv, ...argv.slice(1).filter(word => !/^--|^[a-z][a-z\d+.-]+:\/\//i.test(word))];
}
