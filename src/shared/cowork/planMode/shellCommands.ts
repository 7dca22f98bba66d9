/**
 * Cuts a shell command into the commands that a shell would run one after another. Nothing when it holds something
 * whose effect the text does not show: a substitution, a background run, a group, a comment, an open quote, an empty
 * command.
 */
export function splitPlanModeShellCommands(command: string): string[] | undefined {
  const segments: string[] = [];
  let segment = '';
  let quote = '';
  for (let index = 0; index < command.length; index += 1) {
    const char = command[index]!;
    const next = command[index + 1];
    if (char === '\\' && quote !== "'") {
      if (next === undefined) return undefined;
      segment += char + next;
      index += 1;
      continue;
    }
    if (quote !== "'" && (char === '`' || (char === '$' && next === '('))) return undefined;
    if (quote) {
      if (char === quote) quote = '';
      segment += char;
      continue;
    }
    // A comment may hold a quote that the shell never sees as one.
    if (char === '#' && !segment.at(-1)?.trim()) return undefined;
    // `ls () (rm x); ls` gives a harmless name another meaning.
    if (char === '(') return undefined;
    if (char === '&' && next !== '&') return undefined;
    if (';|&\n\r'.includes(char)) {
      if (!segment.trim()) return undefined;
      segments.push(segment.trim());
      segment = '';
      if ((char === '&' || char === '|') && next === char) index += 1;
      continue;
    }
    if (char === '"' || char === "'") quote = char;
    segment += char;
  }
  if (quote || !segment.trim()) return undefined;
  return [...segments, segment.trim()];
}

/** The command without what it throws away. Nothing when it reads or writes through another redirection. */
export function stripPlanModeNullRedirections(segment: string): string | undefined {
  const rest = segment.replace(/(?:^|\s)\d*>\s*(?:\/dev\/null|nul|\$null)(?=\s|$)/gi, ' ');
  return /[<>]/.test(rest) ? undefined : rest.trim();
}
