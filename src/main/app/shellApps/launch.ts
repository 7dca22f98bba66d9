/*
 * Opens a file or an address with a chosen application. Both entry points first bring the target
 * into an unambiguous form, then hand it to a common launcher that picks the program for the
 * platform. Where the platform has no launcher, the desktop's default handler opens the target.
 */
import { spawn } from 'node:child_process';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import type { Shell } from '@shell/types';

const LAUNCH_TIMEOUT_MS = 5000;
const SCHEMES = ['http:', 'https:', 'file:'];

export interface Launcher {
  shell: Shell;
  run: RunCommand;
  platform?: NodeJS.Platform;
}

export async function openFileWithApp(filePath: string, appPath: string, launcher: Launcher) {
  // An absolute path can't be mistaken for an option.
  const file = path.resolve(filePath);
  if (!(await launch(file, appPath, launcher))) await launcher.shell.desktop.openPath(file);
}

export async function openUrlWithApp(url: string, appPath: string, launcher: Launcher) {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  if (!address || !SCHEMES.includes(address.protocol)) throw new Error('Only web and file addresses can be opened.');
  if (!(await launch(address.href, appPath, launcher))) await launcher.shell.desktop.openExternal(address.href);
}

/** Opens the target with the application. Returns false if this is not possible on this system. */
async function launch(target: string, appPath: string, { run, platform = process.platform }: Launcher) {
  if (platform === 'darwin') {
    await run('open', ['-a', appPath, target], { timeoutMs: LAUNCH_TIMEOUT_MS });
    return true;
  }
  if (platform === 'linux' && appPath.endsWith('.desktop')) {
    // The programs below would read a leading hyphen as an option.
    if (appPath.startsWith('-')) throw new Error(`There is no application "${appPath}".`);
    // Any failure of gtk-launch, a timeout included, leads to the attempt with gio. If that fails
    // as well, the caller gets the error.
    await run('gtk-launch', [appPath, target], { timeoutMs: LAUNCH_TIMEOUT_MS }).catch(() =>
      run('gio', ['launch', appPath, target], { timeoutMs: LAUNCH_TIMEOUT_MS }),
    );
    return true;
  }
  if (platform !== 'linux' && platform !== 'win32') return false;
  const child = spawn(appPath, [target], { detached: true, stdio: 'ignore' });
  // Without a listener, a failed start would surface as an uncaught exception. The result is true
  // even then, because the error arrives later.
  child.on('error', () => {});
  // Together with detached, this lets the application outlive this process and does not keep this
  // process waiting for it.
  child.unref();
  return true;
}
