/**
 * Decides when a text is too long to be drawn in full, cuts its opening part, and words sizes for
 * people.
 */
const LARGE_TEXT_LENGTH = 100_000;
const PREVIEW_LENGTH = 4000;

export const shouldUseLargeMarkdownPreview = (content: string) => content.length > LARGE_TEXT_LENGTH;
export const getLargeMarkdownPreview = (content: string) => `${content.slice(0, PREVIEW_LENGTH)}…`;

/** A count of characters as people name sizes: "812 B", "1.2 MB". */
export function formatContentSize(characters: number): string {
  if (characters < 1000) return `${characters} B`;
  const [size, unit] = characters < 1_000_000 ? [characters / 1000, 'KB'] : [characters / 1_000_000, 'MB'];
  // Below ten one decimal stays: 1234 gives "1.2 KB", while 56,789 gives "57 KB".
  return `${size < 10 ? size.toFixed(1) : Math.round(size)} ${unit}`;
}
