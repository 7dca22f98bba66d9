/*
 * Holds the texts that the main process shows in its dialogs, in Chinese and English, and makes
 * the function that looks them up. Callers name a text by its key and pass the values for its
 * placeholders. The start-up failure dialog and the notice on unreadable settings both take their
 * title and message from here.
 */
import { translator } from '@main/ground/i18n';

/**
 * Each entry is a pair, Chinese first and English second, and swapping them would show the wrong
 * language. Names in braces must be the same in both texts and match what the callers pass:
 * appStartFailed is called with `reason` and `log`, so both versions contain {reason} and {log}. A
 * renamed placeholder has to change in both texts and in the call.
 */
export const appTexts = {
  appStartFailedTitle: ['Kelvra Vorlo Code 无法启动', 'Kelvra Vorlo Code could not start'],
  appStartFailed: ['{reason}\n\n日志：{log}', '{reason}\n\nLog: {log}'],
  appStillBusy: [
    '程序已在运行，但没有响应，可能正忙于长时间的工作。请稍后再试；如果一直没有响应，请结束进程 {pid} 后重新启动。',
    'The program is already running, but does not answer. It may be busy with long work. Try again in a while; if it stays silent, end process {pid} and start again.',
  ],
  appUserDataUnusable: [
    '无法写入用户数据目录 {path}，请检查磁盘和目录权限。\n{reason}',
    'The user data directory {path} cannot be written. Check the disk and the permissions of the directory.\n{reason}',
  ],
  appDiskFull: [
    '无法写入 {path}，磁盘可能已满。请腾出空间后重新启动。\n{reason}',
    '{path} cannot be written: the disk may be full. Free some space, then start the program again.\n{reason}',
  ],
  appDatabaseUnusable: [
    '数据库已损坏，且没有可用的快照。损坏的文件已移至 {folder}，下次启动将使用全新的数据库。',
    'The database is damaged and there is no snapshot to restore. The damaged files were moved to {folder}; the next start begins with a new database.',
  ],
  settingsUnreadableTitle: ['设置无法读取', 'The settings could not be read'],
  settingsUnreadable: [
    '已存储的设置已损坏，程序将使用新的设置继续运行。原有内容（包括密钥）仍保存在 {file} 的 kv 表中，键名为 {key}。',
    'The stored settings are damaged, and the program goes on with new ones. The old ones, with all their keys, are kept in {file}, in the table "kv" under "{key}".',
  ],
  shellNotOpened: [
    '系统无法打开它，可能没有合适的程序',
    'The system could not open it. There may be no program for it',
  ],
  shellFolderNotShown: ['无法打开文件所在的文件夹', 'The folder of this file could not be opened'],
  dataMigrationBackupDialogTitle: ['备份数据', 'Back up your data'],
  dataMigrationBackupArchiveFilter: ['备份文件', 'Backup archive'],
  dataMigrationBackupBlockedByActiveWorkloads: [
    '有任务正在运行，请等待其结束后再备份。',
    'Tasks are still running. Back up once they have ended.',
  ],
  dataMigrationRestoreDialogTitle: ['恢复数据', 'Restore your data'],
  dataMigrationAllFilesFilter: ['所有文件', 'All files'],
  dataMigrationRestoreProgressTitle: ['正在恢复数据', 'Restoring data'],
  dataMigrationRestoreProgressDesc: [
    '正在用备份替换当前数据，完成后应用会自动重启。',
    'The backup is replacing the current data. The application restarts when it is done.',
  ],
  dataMigrationRestoreProgressWarning: [
    '请不要关闭电脑或退出应用。',
    'Do not switch off the computer or quit the application.',
  ],
} as const;

/**
 * With { pid: 42 }, appStillBusy names process 42. A failed start can come before the language has
 * been set, which is why failToStart calls setLanguage before it uses this.
 */
export const t = translator(appTexts);
