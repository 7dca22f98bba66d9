import { CoworkMessageType } from '@shared/cowork/enums';
import { classifyErrorKey } from '@shared/cowork/errors/classify';
import type { CoworkMessage } from '@shared/cowork/records';
import { t } from '../i18n';

const STREAM_ERROR_DUPLICATE_WINDOW_MS = 10_000;

/** Translates errors of known kinds and returns any other text unchanged. */
export function classifyError(error: string): string {
  const key = classifyErrorKey(error);
  return key ? t(key) : error;
}

/** Whether the error only says that the session is busy. Its turn is still running then. */
export const isStillRunningError = (error: string): boolean =>
  /^(?:the )?(?:session|task)\b[^.:]{0,60}\bis (?:still|already) running\b/i.test(error.trim());

/** The main process may have stored the same error as a message of the session. */
export function hasRecentMatchingErrorMessage(
  messages: readonly CoworkMessage[],
  texts: readonly string[],
  now = Date.now(),
): boolean {
  const expected = texts.map(normalizeErrorText).filter(Boolean);
  return messages.some(
    ({ type, timestamp, content, metadata }) =>
      type === CoworkMessageType.System &&
      timestamp >= now - STREAM_ERROR_DUPLICATE_WINDOW_MS &&
      [content, metadata?.error].some(text => expected.includes(normalizeErrorText(text))),
  );
}

const normalizeErrorText = (text: unknown): string => (typeof text === 'string' ? text.trim() : '');
