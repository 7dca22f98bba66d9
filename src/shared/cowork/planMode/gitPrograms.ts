/**
 * A repository's own settings can name programs that git starts for commands which only read: to look for changes, to
 * convert files, to show differences. Folders come from anywhere, so these programs must not run unasked.
 */

/** Runs git with these arguments and returns what it prints. */
export type RunGit = (...args: string[]) => Promise<string>;

export interface GitPrograms {
  /** Names of the filters that convert files. */
  filters: string[];
  submodules: string[];
  /** Programs of the repository take part when differences are shown. */
  showDifferences: boolean;
}

const SETTINGS: [key: string, value: string][] = [
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', '/dev/null'],
  ['core.alternateRefsCommand', 'true'],
  ['log.showSignature', 'false'],
  ['gpg.program', 'gpg'],
  ['gpg.openpgp.program', 'gpg'],
  ['gpg.x509.program', 'gpgsm'],
  ['gpg.ssh.program', 'ssh-keygen'],
  // Submodules have their own settings, so git must not read them.
  ['diff.ignoreSubmodules', 'dirty'],
  ['diff.submodule', 'short'],
  ['status.submoduleSummary', 'false'],
];

/** Finds out what the repository's settings would start. Reading them starts nothing. */
export async function findGitPrograms(git: RunGit): Promise<GitPrograms> {
  const fields = (await git('config', '--list', '--show-scope', '--name-only', '-z')).split('\0');
  const own = fields.filter((_, index) => ['local', 'worktree'].includes(fields[index - 1] ?? ''));
  const root = await git('rev-parse', '--show-toplevel').catch(() => '');
  const modules = root && (await git('config', '--file', `${root.trim()}/.gitmodules`, ...LIST).catch(() => ''));
  return {
    filters: namesOf('filter', own),
    submodules: namesOf('submodule', [...own, ...modules.split('\0')]),
    showDifferences: own.some(key => /^diff\.(?:external$|.+\.(?:command|textconv)$)/s.test(key)),
  };
}

const LIST = ['--list', '--name-only', '-z'];

const namesOf = (section: string, keys: string[]) => {
  const pattern = new RegExp(`^${section}\\.(.+)\\.[^.]+$`, 's');
  return [...new Set(keys.map(key => pattern.exec(key)?.[1]).filter(name => name !== undefined))];
};

/** The environment in which git starts none of them, apart from those that show differences. */
export function environmentWithoutGitPrograms(repositories: GitPrograms[]): Record<string, string> {
  const settings = [
    ...SETTINGS,
    ...repositories.flatMap(({ filters }) => filters).flatMap(withoutFilter),
    ...repositories.flatMap(({ submodules }) => submodules).map(name => [`submodule.${name}.ignore`, 'dirty']),
  ];
  return {
    GIT_CONFIG_COUNT: String(settings.length),
    ...Object.fromEntries(
      settings.flatMap(([key, value], index) => [
        [`GIT_CONFIG_KEY_${index}`, key],
        [`GIT_CONFIG_VALUE_${index}`, value],
      ]),
    ),
    // What is missing in the repository is not fetched, since that would run the programs of a transport.
    GIT_ALLOW_PROTOCOL: 'none',
    // Without locks, `git status` does not write the index, and a `git commit` at the same time does not fail.
    GIT_OPTIONAL_LOCKS: '0',
  };
}

const withoutFilter = (name: string) => [
  [`filter.${name}.clean`, ''],
  [`filter.${name}.smudge`, ''],
  [`filter.${name}.process`, ''],
  [`filter.${name}.required`, 'false'],
];
