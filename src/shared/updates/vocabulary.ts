import type { ValueOf } from '../valueOf';

export const AppUpdateStatus = {
  Idle: 'idle',
  Checking: 'checking',
  /** A newer version exists but has not been downloaded. */
  Available: 'available',
  Downloading: 'downloading',
  /** A verified installer waits. */
  Ready: 'ready',
  Installing: 'installing',
  Error: 'error',
} as const;
export type AppUpdateStatus = ValueOf<typeof AppUpdateStatus>;

/** Who started the check. Installers are kept apart by it. */
export const AppUpdateSource = { Auto: 'auto', Manual: 'manual' } as const;
export type AppUpdateSource = ValueOf<typeof AppUpdateSource>;

/** These appear as the error message in the update's state. The window translates them. */
export const APP_UPDATE_ELEVATION_DECLINED_ERROR = 'update-elevation-declined';
export const APP_UPDATE_URL_UNTRUSTED_ERROR = 'update-url-untrusted';
export const APP_UPDATE_FILE_INVALID_ERROR = 'update-file-invalid';

/** At most one automatic check in this time, however often the heartbeat offers one. */
export const APP_UPDATE_POLL_INTERVAL_MS = 2 * 60 * 60_000;
export const APP_UPDATE_HEARTBEAT_INTERVAL_MS = 30 * 60_000;

/** Such an address is a page to open in a browser, not an installer. */
export function isManualDownloadUrl(url: string): boolean {
  return url.includes('#') || url.endsWith('/download-list');
}
