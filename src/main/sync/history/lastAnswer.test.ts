/*
 * Checks when the history's last answer completes a stored one, is added, or changes nothing.
 * `row` builds stored messages and `told` builds raw history messages.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { findMissingAnswer } from './lastAnswer';

/**
 * The default time of 10 lies before the 11 of the question in `history`, so that question counts
 * as the stored one although its text has a line in front.
 */
const row = (type: CoworkMessage['type'], content: string, timestamp = 10, isThinking = false): CoworkMessage => ({
  id: content,
  type,
  content,
  timestamp,
  ...(isThinking && { metadata: { isThinking } }),
});
const question = row('user', 'Why?');
const told = (role: string, content: string, timestamp?: number) => ({ role, content, timestamp });
const history = [told('user', '[Current user request]\nWhy?', 11), told('assistant', 'Because it rains.', 12)];

test('completes an answer that was cut off, and adds a missing one before the notice', () => {
  const half = row('assistant', 'Because');
  expect(findMissingAnswer([question, half], history)).toEqual({
    kind: 'complete',
    message: half,
    text: 'Because it rains.',
  });
  const notice = row('system', 'The connection was lost.');
  // The thinking row is skipped, and "First the sky." is not the beginning of the answer, so the
  // answer is added instead of completing that row.
  const others = [question, row('assistant', 'Let me see', 10, true), row('assistant', 'First the sky.'), notice];
  expect(findMissingAnswer(others, history)).toEqual({ kind: 'add', before: notice, text: 'Because it rains.' });
});

// A question stored at 20 is later than the 11 in the history, so the answer there belongs to an
// older one. Without times the texts decide, and "Why?" does not contain "And now?".
test.each([
  ['the answer is whole', [question, row('assistant', 'Because it rains. ')], history],
  ['the question came later', [row('user', 'And now?', 20)], history],
  ['the texts differ and there are no times', [row('user', 'And now?')], [told('user', 'Why?'), history[1]]],
  ['nothing was answered yet', [question], history.slice(0, 1)],
])('changes nothing when %s', (_, messages, entries) => {
  expect(findMissingAnswer(messages, entries)).toBeUndefined();
});
