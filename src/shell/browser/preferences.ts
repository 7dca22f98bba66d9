import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const PREFERENCES = {
  // For the browser, embedded sites are third parties. Without this their sign-ins would be lost.
  profile: { cookie_controls_mode: 0, block_third_party_cookies: false, password_manager_enabled: false },
  credentials_enable_service: false,
  browser: { enable_spellchecking: false },
  translate: { enabled: false },
};

/**
 * Writes settings that have no command line flag. The browser must not be running, because it overwrites the file when
 * it ends.
 */
export function writePreferences(profile: string): void {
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
  const text = JSON.stringify({ ...kept, ...Object.fromEntries(wanted) });
  if (text !== JSON.stringify(kept)) writeFileSync(file, text);
}
