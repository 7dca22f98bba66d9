/*
 * Puts the text of an error into a translated message as its reason.
 */
import { errorText } from '@shared/errorText';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

export const describeMemoryFailure = (key: TextKey, error: unknown) => t(key, { reason: errorText(error) });
