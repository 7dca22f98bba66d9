import { existsSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The browsers of this machine that can show our windows, best first. */
export async function findBrowsers(): Promise<string[]> {
  // Looking for all of them takes longer than the usual place of the one that nearly every system has.
  const named = process.env.CHROME_PATH;
  if (named && existsSync(named)) return [named];
  const { Launcher } = await import('chrome-launcher');
  try {
    return Launcher.getInstallations();
  } catch {
    return [];
  }
}

export const HOW_TO_GET_A_BROWSER =
  process.platform === 'linux'
    ? 'Install Chromium with your package manager, for example: sudo apt install chromium'
    : 'Install Google Chrome from https://www.google.com/chrome/';

/** A browser from snap cannot write to hidden folders, nor outside its own. */
export function profileFolder(executable: string, userData: string, name: string): string {
  const resolved = realpathSync(executable);
  const fromSnap = executable.startsWith('/snap/') || resolved.startsWith('/snap/') || resolved === '/usr/bin/snap';
  if (!fromSnap) return join(userData, 'shell', name);
  const unique = Buffer.from(userData).toString('base64url').slice(-40);
  return join(homedir(), 'snap', 'chromium', 'common', `workbench-${unique}`, name);
}
