/**
 * Splits the text into single commands. Returns undefined if their effect can't be judged from the text: with
 * substitutions, background jobs, groups, comments, open quotes or empty commands.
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
    // Quotes in a comment have no effect, but would confuse the parser.
    if (char === '#' && !segment.at(-1)?.trim()) return undefined;
    // `ls () (rm x); ls` redefines a harmless command.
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

/** Removes redirections to /dev/null. Returns undefined if there are others. */
export function stripPlanModeNullRedirections(segment: string): string | undefined {
  const rest = segment.replace(/(?:^|\s)\d*>\s*(?:\/dev\/null|nul|\$null)(?=\s|$)/gi, ' ');
  return /[<>]/.test(rest) ? undefined : rest.trim();
}
