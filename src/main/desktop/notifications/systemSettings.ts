/*
 * Answers the page's request to open the system's notification settings by choosing an address for
 * the platform and handing it to the shell.
 */
import type { Main } from '@main/app/types';
import { APP_USER_MODEL_ID } from '@main/ground/constants';
import { failure } from '@main/ground/failure';
import { appInfo } from '@shared/app/bridge';

/** Opens the page on which the system lets the user allow our notifications. */
export function registerSystemSettingsRequest({ shell, bridge }: Pick<Main, 'shell' | 'bridge'>): void {
  bridge.answer(appInfo.openSystemNotificationSettings, async () => {
    // The address is worked out inside the block, so an unsupported platform or a development
    // build also reaches the page as a failure result.
    try {
      await shell.desktop.openExternal(addressOfSettings(process.platform, shell.app.packaged));
      return { success: true };
    } catch (error) {
      console.warn('[DesktopNotification] failed to open system notification settings:', error);
      return failure(error, 'Failed to open system notification settings');
    }
  });
}

export function addressOfSettings(platform: NodeJS.Platform, packaged: boolean): string {
  if (platform === 'win32') return 'ms-settings:notifications';
  // Windows has returned by now, so the check for packaging below concerns macOS only.
  if (platform !== 'darwin') throw new Error('Unsupported platform');
  if (!packaged) throw new Error('Unavailable in development builds');
  return `x-apple.systempreferences:com.apple.Notifications-Settings.extension?id=${encodeURIComponent(APP_USER_MODEL_ID)}`;
}
