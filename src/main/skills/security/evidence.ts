const MAX_EVIDENCE = 200;

export const cutEvidence = (text: string) => text.slice(0, MAX_EVIDENCE);

/** Returns the first line with a match, counted from 1, and what matched. */
export function findLine(lines: readonly string[], pattern: RegExp): { line: number; text: string } | undefined {
  for (const [index, line] of lines.entries()) {
    const match = pattern.exec(line);
    if (match) return { line: index + 1, text: match[0] };
  }
  return undefined;
}
