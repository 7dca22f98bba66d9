/** The runtime's gateway refuses messages that hold U+0000, and a stored one would come back in later prompts. */
export function stripNullChars(value: string): string {
  return value.includes('\0') ? value.replaceAll('\0', '') : value;
}

// Single blanks, nearly all there is, are passed over: replacing each by itself takes three times as long.
export function collapseWhitespace(value: string): string {
  return value.replace(/[^\S ]\s*| \s+/g, ' ').trim();
}

/** At most `maxChars` UTF-16 code units; a cut text ends in "…". */
export function truncateText(value: string, maxChars: number): string {
  return value.length <= maxChars ? value : `${value.slice(0, maxChars - 1)}…`;
}

export const hasText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** Empty for what is no text. */
export const trimmedText = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
