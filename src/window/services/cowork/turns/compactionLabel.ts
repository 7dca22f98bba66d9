/*
 * Chooses the line shown for a context compaction message, either its own text or a translated
 * label for its status.
 */
import { ContextCompactionMode, ContextCompactionStatus } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

/**
 * The Record type makes the compiler demand a label for each status.
 */
const LABEL_KEYS: Record<ContextCompactionStatus, TextKey> = {
  [ContextCompactionStatus.Running]: 'coworkContextCompactionRunning',
  [ContextCompactionStatus.Retrying]: 'coworkContextCompactionRetrying',
  [ContextCompactionStatus.Failed]: 'coworkContextCompactionFailed',
  [ContextCompactionStatus.Completed]: 'coworkContextCompactionCompleted',
};

/** `text` is the message's own text. For a manual compaction it already states the result. */
export function getContextCompactionMessageLabel({ metadata }: CoworkMessage, text: string): string {
  if (metadata?.mode === ContextCompactionMode.Manual && hasText(text)) return text;
  const status = metadata?.status ?? '';
  // A missing status has become '' and finds no label. An inherited name such as 'toString' is
  // turned away too, which `in` would accept.
  if (Object.hasOwn(LABEL_KEYS, status)) return t(LABEL_KEYS[status as ContextCompactionStatus]);
  return hasText(text) ? text : t('coworkContextCompactionCompleted');
}
