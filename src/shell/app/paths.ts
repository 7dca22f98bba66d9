/*
 * Finds the user's folders by each platform's convention, with a fallback below the home folder.
 */
import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

export function applicationData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
  // An empty variable counts as unset here, because of `||`.
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

export function downloads(): string {
  if (process.platform === 'linux') {
    try {
      // Blocks until the tool ends, and runs anew on each read of App's downloads path, so a
      // changed setting is noticed.
      const named = execFileSync('xdg-user-dir', ['DOWNLOAD'], {
        encoding: 'utf8',
        stdio: ['ignore', 'pipe', 'ignore'],
      });
      // The tool prints the home folder if none is configured.
      if (named.trim() && named.trim() !== homedir()) return named.trim();
    } catch {
      // The tool may be missing.
    }
  }
  return join(homedir(), 'Downloads');
}
