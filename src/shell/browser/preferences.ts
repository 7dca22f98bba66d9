import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const PREFERENCES = {
  // Sites in embedded views are third parties to the window's page. Their sign-ins have to last.
  profile: { cookie_controls_mode: 0, block_third_party_cookies: false, password_manager_enabled: false },
  credentials_enable_service: false,
  browser: { enable_spellchecking: false },
  translate: { enabled: false },
};

/** Sets what no flag can. The browser must not be running: it writes the file when it ends. */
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
