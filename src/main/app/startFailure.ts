import path from 'node:path';
import { setLanguage } from '@main/ground/i18n';
import { errorText } from '@shared/errorText';
import type { Shell } from '@shell/types';
import { getLogFilePath } from './log/logger';
import { t } from './texts';

/**
 * Ends the program if it fails before the window opens. If it kept running, its lock would block every later launch.
 */
export async function failToStart(shell: Shell, error: unknown) {
  console.error('[Main] Start-up failed:', error);
  setLanguage(shell.app.locale.startsWith('zh') ? 'zh' : 'en');
  await shell.dialogs.error(t('appStartFailedTitle'), describe(shell, error)).catch(() => {});
  shell.app.exit(1);
}

function describe(shell: Shell, error: unknown): string {
  const reason = errorText(error);
  const { code = '', path: file = '', pid = 0 } = (error ?? {}) as NodeJS.ErrnoException & { pid?: number };
  if (code === 'HOLDER_SILENT') return t('appStillBusy', { pid });
  const { userData } = shell.app.paths;
  // If the disk is full from the beginning, SQLite reports an I/O error.
  if (/^(ENOSPC|SQLITE_FULL|SQLITE_IOERR)/.test(code)) return t('appDiskFull', { path: userData, reason });
  // A folder that can't be created causes various errors, even "not found".
  if (file.startsWith(userData) || /^(EACCES|EEXIST|ENOTDIR|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(code)) {
    return t('appUserDataUnusable', { path: userData, reason });
  }
  if (code === 'SQLITE_NOTADB' || code === 'SQLITE_CORRUPT') {
    const folder = path.join(userData, 'backups', 'sqlite', 'quarantine');
    return t('appDatabaseUnusable', { folder });
  }
  return t('appStartFailed', { reason, log: getLogFilePath() });
}
