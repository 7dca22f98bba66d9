/** Pixels. Sizes outside the bounds are brought into them. */
export const FontPreferences = {
  UiFontSizeDefault: 14,
  UiFontSizeMin: 12,
  UiFontSizeMax: 20,
  CodeFontSizeDefault: 13,
  CodeFontSizeMin: 10,
  CodeFontSizeMax: 20,
} as const;

/** Text size and line height of each role, in pixels, at the default interface size. */
export const TYPE_SCALE = {
  caption: [11, 16],
  small: [12, 18],
  sidebarCompact: [13, 20],
  body: [14, 22],
  title: [16, 24],
  heading: [20, 28],
  display: [28, 36],
  markdownH1: [22, 32],
  markdownH2: [19, 28],
  markdownH3: [17, 26],
  markdownH4: [15, 24],
} as const satisfies Record<string, readonly [size: number, lineHeight: number]>;

/** Returns the default for anything but a number. */
export function normalizeFontPreference(value: unknown, fallback: number, min: number, max: number): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return fallback;
  return Math.min(max, Math.max(min, value));
}
