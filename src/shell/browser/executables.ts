import { existsSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

const LINUX_NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];

/** Finds the installed browsers that can show our windows. The one named by the user comes first. */
export async function findBrowsers(): Promise<string[]> {
  const onPath = process.platform === 'linux' ? LINUX_NAMES.flatMap(findOnPath) : [];
  if (onPath.length && !process.env.CHROME_PATH) return onPath;
  const { Launcher } = await import('chrome-launcher');
  try {
    return [...new Set([...Launcher.getInstallations(), ...onPath])];
  } catch {
    return onPath; // it found none
  }
}

function findOnPath(name: string): string[] {
  const folders = process.env.PATH?.split(delimiter) ?? [];
  const files = folders.map(folder => join(folder, name)).filter(file => existsSync(file));
  // Several folders can be links to the same one.
  return [...new Map(files.map(file => [realpathSync(file), file])).values()];
}

export const HOW_TO_GET_A_BROWSER =
  process.platform === 'linux'
    ? 'Install Chromium with your package manager, for example: sudo apt install chromium'
    : 'Install Google Chrome from https://www.google.com/chrome/';

/** Snap browsers can only write to their own folder, and not to hidden ones. */
export function profileFolder(executable: string, userData: string, name: string): string {
  const resolved = realpathSync(executable);
  const fromSnap = executable.startsWith('/snap/') || resolved.startsWith('/snap/') || resolved === '/usr/bin/snap';
  if (!fromSnap) return join(userData, 'shell', name);
  const unique = Buffer.from(userData).toString('base64url').slice(-40);
  return join(homedir(), 'snap', 'chromium', 'common', `workbench-${unique}`, name);
}
