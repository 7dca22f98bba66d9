import { t } from '@window/services/i18n';
import { reasonOf } from './failure';

/** For the user, in words. */
export const describeDocumentFailure = (error: unknown): Error =>
  new Error(`${t('artifactDocumentError')}: ${t(reasonOf(error))}`);
