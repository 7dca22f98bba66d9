/*
 * Turns the configured font sizes into CSS custom properties on the root element. Both sizes first
 * pass through normalizeFontSizes with their own default and bounds, and only the results are
 * written. The UI size also scales every role of TYPE_SCALE, while the code size sets just its own
 * property.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { FontPreferences, normalizeFontPreference, TYPE_SCALE } from '@shared/app/typography';

export type FontSizes = Required<Pick<AppConfig, 'uiFontSize' | 'codeFontSize'>>;

export function normalizeFontSizes(config: Pick<AppConfig, 'uiFontSize' | 'codeFontSize'>): FontSizes {
  const { UiFontSizeDefault, UiFontSizeMin, UiFontSizeMax } = FontPreferences;
  const { CodeFontSizeDefault, CodeFontSizeMin, CodeFontSizeMax } = FontPreferences;
  return {
    uiFontSize: normalizeFontPreference(config.uiFontSize, UiFontSizeDefault, UiFontSizeMin, UiFontSizeMax),
    codeFontSize: normalizeFontPreference(config.codeFontSize, CodeFontSizeDefault, CodeFontSizeMin, CodeFontSizeMax),
  };
}

/** Draws every screen at the chosen sizes. */
export function applyTypographyPreferences(config: Pick<AppConfig, 'uiFontSize' | 'codeFontSize'>): void {
  // Does nothing where there is no DOM, such as in plain Node.
  if (typeof document === 'undefined') return;
  const { uiFontSize, codeFontSize } = normalizeFontSizes(config);
  const scale = uiFontSize / FontPreferences.UiFontSizeDefault;
  const { style } = document.documentElement;
  const setPixels = (name: string, size: number) => style.setProperty(`--crubel-${name}`, `${size}px`);
  // Rounds to hundredths, so 13 at a scale of 1.1 becomes 14.3 without a floating-point tail.
  const scaled = (size: number) => Math.round(size * scale * 100) / 100;

  setPixels('ui-font-size', uiFontSize);
  setPixels('code-font-size', codeFontSize);
  for (const [role, [size, lineHeight]] of Object.entries(TYPE_SCALE)) {
    setPixels(`text-${role}`, scaled(size));
    setPixels(`leading-${role}`, scaled(lineHeight));
  }
}
