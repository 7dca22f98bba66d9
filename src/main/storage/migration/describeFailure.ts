/*
 * Turns an error into a text for the user, recognizing a full disk and a disturbed snapshot by the
 * message.
 */
import { errorText } from '@shared/errorText';
import { t } from '../texts';

/** Returns the reason for the user. */
export function describeFailure(error: unknown): string {
  const reason = errorText(error);
  if (/ENOSPC|EDQUOT|disk is full/.test(reason)) return t('migrationDiskFull', { reason });
  if (reason.startsWith('Backup snapshot')) return t('migrationDisturbed', { reason });
  return reason;
}
