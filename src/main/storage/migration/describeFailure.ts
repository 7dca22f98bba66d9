import { errorText } from '@shared/errorText';
import { t } from '../texts';

/** Returns the reason for the user. */
export function describeFailure(error: unknown): string {
  const reason = errorText(error);
  return /ENOSPC|EDQUOT|disk is full/.test(reason) ? t('migrationDiskFull', { reason }) : reason;
}
