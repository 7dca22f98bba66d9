/*
 * Turns a thrown value into the translated message for a failed save, with its classified reason.
 */
import { errorText } from '@shared/errorText';
import { classifyError } from '@window/services/cowork/errors';
import { t } from '@window/services/i18n';

export const describeSaveFailure = (error: unknown) =>
  t('settingsSaveFailed', { reason: classifyError(errorText(error)) });
