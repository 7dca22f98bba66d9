/*
 * Holds the messages about backups and restores as pairs, Chinese first and English second, and
 * builds the lookup `t` from them. Both texts of a pair carry the same placeholders, such as
 * `{needed}` and `{folders}`, so a change to one has to be made in the other.
 */
import { translator } from '@main/ground/i18n';

export const storageTexts = {
  migrationNoRoom: [
    '磁盘空间不足：需要 {needed}，但 {folders} 中都没有这么多可用空间。',
    'The disk is too full: this needs {needed}, and there is not as much free in {folders}.',
  ],
  migrationDiskFull: ['磁盘已满：{reason}', 'The disk is full: {reason}'],
  migrationArchiveDamaged: [
    '备份文件不完整或已损坏，或者不是备份文件：{reason}',
    'The file is incomplete or damaged, or it is no backup: {reason}',
  ],
  migrationDatabaseForeign: [
    '此版本无法使用备份中的数据库：{reason}',
    'This version cannot use the database in the backup: {reason}',
  ],
  migrationDisturbed: [
    '复制期间设置有改动，请再试一次。（{reason}）',
    'The settings have changed while they were copied. Please try again. ({reason})',
  ],
  migrationInterrupted: ['恢复过程被中断。', 'The restore was interrupted.'],
} as const;

export const t = translator(storageTexts);
