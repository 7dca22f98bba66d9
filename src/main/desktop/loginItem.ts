/*
 * Answers the requests to read and change the start at login, and tells whether the program was
 * started that way. A change is written to the system and read back, and it goes into the store
 * only if the system then reports the requested state. What counts as enabled depends on the
 * platform and is decided in `withEnabled`, through which each reading passes. Outside
 * development, an enabled item is also written anew once the main window is ready.
 */
import type { Main } from '@main/app/types';
import { developmentUrl } from '@main/ground/development';
import { failure } from '@main/ground/failure';
import { AppSettingsAutoLaunchErrorCode } from '@shared/app/autoLaunch';
import { autoLaunch } from '@shared/app/bridge';
import type { LoginItem, Shell } from '@shell/types';

/**
 * Written into the item on Windows and looked for in `argv` at the start, so both sides must use
 * the same text.
 */
const AUTO_LAUNCH_ARGS = ['--auto-launched'];
const AUTO_LAUNCH_KEY = 'auto_launch_enabled';

type LoginItemStatus = LoginItem & { enabled: boolean };

/** Whether the system has started the program at login. Then only its icon is shown. */
export function isAutoLaunched({ loginItem }: Shell, argv = process.argv, platform = process.platform): boolean {
  return platform === 'darwin' ? loginItem.wasOpenedAtLogin : argv.includes(AUTO_LAUNCH_ARGS[0]!);
}

/** Lets the user choose whether the program starts when they log in. */
export function registerLoginItemRequests({ shell, store, bridge, mainWindow }: Main, platform = process.platform) {
  const readStatus = async () => withEnabled(await shell.loginItem.read(), platform);
  const setEnabled = (openAtLogin: boolean) =>
    shell.loginItem.write({ openAtLogin, args: platform === 'win32' ? AUTO_LAUNCH_ARGS : [] });

  bridge.handle(autoLaunch.get, '', async () => ({ enabled: (await readStatus()).enabled }));

  bridge.answer(autoLaunch.set, async enabled => {
    // The declared type doesn't bind the sender at run time. A text such as 'false' would
    // otherwise count as true.
    if (typeof enabled !== 'boolean') {
      return { success: false, error: 'Invalid parameter: enabled must be boolean' };
    }
    try {
      await setEnabled(enabled);
      // A write without an error doesn't mean that the item is active, as macOS may still wait for
      // the user's approval. The state that is read back decides.
      const status = await readStatus();
      console.log(
        `[AutoLaunch] set requested=${enabled}, actual=${status.enabled}; ${formatAutoLaunchStatusForLog(status)}`,
      );
      // If true was requested and macOS reports 'requires-approval', the answer has `enabled:
      // false` with the matching code, and the stored choice stays as it was.
      if (status.enabled !== enabled) {
        const { RequiresApproval, UpdateFailed } = AppSettingsAutoLaunchErrorCode;
        const errorCode = status.status === 'requires-approval' ? RequiresApproval : UpdateFailed;
        return { success: false, enabled: status.enabled, errorCode };
      }
      store.set(AUTO_LAUNCH_KEY, enabled);
      return { success: true, enabled };
    } catch (error) {
      console.error('[AutoLaunch] failed to update auto-launch setting:', error);
      return failure(error, 'Failed to set auto-launch');
    }
  });

  if (developmentUrl()) return;
  // The program may have been moved since the item was made.
  void mainWindow.ready.then(async () => {
    try {
      // Only an item that is enabled is written again, so a start that the user has switched off
      // stays off. An error is just logged, because nobody waits for this check.
      if ((await readStatus()).enabled) await setEnabled(true);
    } catch (error) {
      console.warn('[AutoLaunch] the entry for the start at login could not be checked:', error);
    }
  });
}

/**
 * On Windows only `executableWillLaunchAtLogin` counts, and a missing value means no. Elsewhere a
 * reported status goes before `openAtLogin`, which decides only when there is no status.
 */
function withEnabled(item: LoginItem, platform: NodeJS.Platform): LoginItemStatus {
  const { openAtLogin, status, executableWillLaunchAtLogin = false } = item;
  if (platform === 'win32') return { ...item, enabled: executableWillLaunchAtLogin };
  return { ...item, enabled: status === undefined ? openAtLogin : status === 'enabled' };
}

export function formatAutoLaunchStatusForLog(item: LoginItem): string {
  const { status = 'unknown', openAtLogin, executableWillLaunchAtLogin = 'unknown', launchItems = [] } = item;
  const items = launchItems.map(
    ({ name, enabled, args }) => `${name}:${enabled ? 'enabled' : 'disabled'}:${args.join(' ') || '(no-args)'}`,
  );
  return [
    `status=${status}`,
    `openAtLogin=${openAtLogin}`,
    `executableWillLaunchAtLogin=${executableWillLaunchAtLogin}`,
    ...(items.length ? [`launchItems=${items.join(',')}`] : []),
  ].join(', ');
}
