/** The gateway rejects messages with U+0000, and a stored one would be sent again with later prompts. */
export function stripNullChars(value: string): string {
  return value.includes('\0') ? value.replaceAll('\0', '') : value;
}

// Matching single blanks too would take three times as long.
export function collapseWhitespace(value: string): string {
  return value.replace(/[^\S ]\s*| \s+/g, ' ').trim();
}

/** Cuts the text to `maxChars` UTF-16 code units, with "…" at the end. */
export function truncateText(value: string, maxChars: number): string {
  return value.length <= maxChars ? value : `${value.slice(0, maxChars - 1)}…`;
}

export const hasText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** Returns an empty text for anything but a string. */
export const trimmedText = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** Returns undefined for a blank text, and for anything but a string. */
export const textOrNothing = (value: unknown): string | undefined => trimmedText(value) || undefined;
