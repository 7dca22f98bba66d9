import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const PREFERENCES = {
  // For the browser, embedded sites are third parties. Without this their sign-ins would be lost.
  profile: {
    cookie_controls_mode: 0,
    block_third_party_cookies: false,
    password_manager_enabled: false,
    // Cookies without a SameSite rule also go to frames. The shell decides which ones have none.
    default_content_setting_values: { legacy_cookie_access: 1 },
  },
  // An embedded page could ask for a printer again and again, and that would block our window.
  printing: { enabled: false },
  credentials_enable_service: false,
  browser: { enable_spellchecking: false },
  translate: { enabled: false },
};

/** Values of the browser's setting, by their index. */
const SCHEMES = ['system', 'light', 'dark'] as const;

/** Colours of the browser before its first page is there. */
export type Scheme = (typeof SCHEMES)[number];

/**
 * Writes settings that have no command line flag. The browser must not be running, because it overwrites the file when
 * it ends.
 */
export function writePreferences(profile: string, scheme: Scheme): void {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  let kept: Record<string, any> = {};
  try {
    kept = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    mkdirSync(folder, { recursive: true });
  }
  const wanted = Object.entries(PREFERENCES).map(([key, value]) => [
    key,
    typeof value === 'object' ? { ...kept[key], ...value } : value,
  ]);
  const next = { ...kept, ...Object.fromEntries(wanted) };
  next.browser.theme = { ...kept.browser?.theme, color_scheme2: SCHEMES.indexOf(scheme) };
  const text = JSON.stringify(next);
  if (text !== JSON.stringify(kept)) writeFileSync(file, text);
}
