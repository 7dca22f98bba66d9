/*
 * Leads from a validation error to the message for the user in two steps: the code gives a key,
 * and the key gives the Chinese and the English text.
 */
import type { CoworkSelectedTextValidationError } from './selectedText';

/** Why an excerpt cannot be attached, as `[chinese, english]`. */
export const selectedTextErrorTexts = {
  coworkSelectedTextInvalid: ['引用的片段无效，请重新选择。', 'An excerpt is not valid. Select it again.'],
  coworkSelectedTextTooMany: ['最多只能引用 8 个片段。', 'At most 8 excerpts can be attached.'],
  coworkSelectedTextTooLong: [
    '引用的片段过长，每段最多 4,000 个字符。',
    'An excerpt is too long; each may have 4,000 characters.',
  ],
  coworkSelectedTextTotalTooLong: [
    '引用的片段合计过长，最多 12,000 个字符。',
    'The excerpts are too long together; they may have 12,000 characters.',
  ],
  coworkSelectedTextDuplicate: ['同一片段被引用了两次。', 'The same excerpt is attached twice.'],
} as const;

/**
 * The `Record` type demands an entry for every code, so a new one without a message fails to
 * compile. `empty` and `invalid` share a message.
 */
export const selectedTextErrorKeys: Record<CoworkSelectedTextValidationError, keyof typeof selectedTextErrorTexts> = {
  empty: 'coworkSelectedTextInvalid',
  invalid: 'coworkSelectedTextInvalid',
  too_long: 'coworkSelectedTextTooLong',
  too_many: 'coworkSelectedTextTooMany',
  total_too_long: 'coworkSelectedTextTotalTooLong',
  duplicate: 'coworkSelectedTextDuplicate',
};
