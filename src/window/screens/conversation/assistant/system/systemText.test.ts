/*
 * Checks that a stored error is told in the language set now, whichever language it was stored in.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { i18nService } from '@window/services/i18n';
import { expect, test } from 'vitest';
import { getSystemMessageText } from './systemText';

// The rows cover a known text in each direction, a raw provider error that has to be classified,
// and an unknown error that passes unchanged.
test.each([
  ['en', '模型的回答中途断开。请再试一次。', "The model's answer broke off. Try again."],
  ['zh', 'Your balance with the provider is too low. Top it up, or choose another model.', /^服务商账户余额不足/],
  ['en', '429 slow down', /^The provider is busy/],
  ['zh', 'The provider sneezed', 'The provider sneezed'],
] as const)('tells in %s what was stored as "%s"', (language, error, expected) => {
  i18nService.setLanguage(language, { persist: false });
  const message: CoworkMessage = { id: 'm', type: 'system', content: error, timestamp: 0, metadata: { error } };
  expect(getSystemMessageText(message)).toMatch(expected);
});
