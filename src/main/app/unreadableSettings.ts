/*
 * Shows a warning with the database file and the key under which the store has kept settings it
 * couldn't read.
 */
import { t } from './texts';
import type { Main } from './types';

/** Tells the user where unreadable settings have been saved. */
export function reportUnreadableSettings({ shell, store }: Main): void {
  store.onUnreadableKept(key => {
    const message = t('settingsUnreadable', { key, file: store.getDbPath() });
    const title = t('settingsUnreadableTitle');
    // Not awaited: the store's callback returns at once, and a dialog that fails leaves only a
    // line in the log.
    shell.dialogs.message({ type: 'warning', title, message, buttons: ['OK'] }).catch(error => {
      console.warn('[Main] The dialog on unreadable settings was not shown:', error);
    });
  });
}
