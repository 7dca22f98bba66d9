import { classifyErrorKey } from '@shared/cowork/errors/classify';
import { coworkErrorTexts } from '@shared/cowork/errors/texts';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { getScheduledReminderDisplayText } from '@shared/scheduledTasks/reminderText';
import { t } from '@window/services/i18n';
import { type TextKey, texts } from '@window/texts';

export const isErrorMessage = ({ metadata }: CoworkMessage): boolean => hasText(metadata?.error);

/** What a notice says to the user. */
export function getSystemMessageText(message: CoworkMessage): string {
  const error = typeof message.metadata?.error === 'string' ? message.metadata.error : '';
  const raw = hasText(message.content) ? message.content : error;
  return getSystemMessageDisplayContent(message, getScheduledReminderDisplayText(raw) ?? raw);
}

/** An error that is known is told in the user's language, with what to do about it. */
export function getSystemMessageDisplayContent({ metadata }: CoworkMessage, text: string): string {
  const error = metadata?.error;
  if (typeof error !== 'string' || !error) return text;
  const key = findKeyOfText(error) ?? classifyErrorKey(error) ?? classifyErrorKey(text);
  return key && Object.hasOwn(texts, key) ? t(key as TextKey) : text;
}

/** The stored text is in the language that was set at that time. */
const findKeyOfText = (error: string) =>
  Object.entries<readonly string[]>(coworkErrorTexts).find(([, told]) => told.includes(error.trim()))?.[0];
