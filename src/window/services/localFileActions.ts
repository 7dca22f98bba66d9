/*
 * Opens or reveals a local file through the desktop bridge and tells the user when that fails.
 * Both actions run through act, which turns the bridge's answer into true or false, so callers
 * needn't catch anything from the call. The choice of message is exported separately, for callers
 * that hold a shell result already.
 */
import type { ShellOpenResult } from '@shared/app/bridge';
import type { TextKey } from '@window/texts';
import { t } from './i18n';
import { showErrorToast } from './windowEvents';

type Action = 'open' | 'reveal';

/** Opens a file in its default program. Shows a message and returns false when that fails. */
export function openLocalPathWithToast(path: string, fallbackKey: TextKey = 'openFileFailed'): Promise<boolean> {
  return act('open', path, fallbackKey, () => window.desktopBridge.shell.openPath(path));
}

/** Shows a file in the system's file manager. */
export function revealLocalPathWithToast(path: string, fallbackKey: TextKey = 'showInFolderFailed'): Promise<boolean> {
  return act('reveal', path, fallbackKey, () => window.desktopBridge.shell.showItemInFolder(path));
}

/**
 * The reason decides before the error text does. A result that is missing, or that was a success,
 * gives the fallback text.
 */
export function getShellFailureMessage(result: ShellOpenResult | undefined, fallbackKey: TextKey): string {
  if (!result || result.success) return t(fallbackKey);
  if (result.reason === 'not_found') return t('localFileNotFound');
  if (result.reason === 'permission_denied') return t('localFilePermissionDenied');
  return result.error || t(fallbackKey);
}

export function showShellFailureToast(result: ShellOpenResult | undefined, fallbackKey: TextKey): void {
  showErrorToast(getShellFailureMessage(result, fallbackKey));
}

async function act(
  action: Action,
  path: string,
  fallbackKey: TextKey,
  ask: () => Promise<ShellOpenResult>,
): Promise<boolean> {
  // The bridge is reached only inside ask, so an error thrown before there is a promise is caught
  // here as well.
  try {
    const result = await ask();
    // An answer may be undefined, which counts as a failure.
    if (result?.success) return true;
    console.warn(`[LocalFileActions] failed to ${action} local path:`, path, result);
    showShellFailureToast(result, fallbackKey);
  } catch (error) {
    console.warn(`[LocalFileActions] failed to ${action} local path because the shell call threw:`, path, error);
    showErrorToast(t(fallbackKey));
  }
  return false;
}
