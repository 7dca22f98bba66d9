import { expect, test } from 'vitest';
import {
  isHeartbeatAckText,
  isInternalCompactionSystemText,
  isSilentReplyPrefixText,
  isSilentReplyText,
  shouldSuppressHeartbeatText,
  stripTrailingSilentReplyTail,
  stripTrailingSilentReplyToken,
} from './internalTraffic';

test.each([
  ['NO_REPLY', true],
  ['**no_reply**。', true],
  [`${'*'.repeat(8)}NO_REPLY`, true],
  [`${'*'.repeat(9)}NO_REPLY`, false],
  ['NO_REPLY needed', false],
])('%j is a silent reply: %s', (text, silent) => {
  expect(isSilentReplyText(text)).toBe(silent);
  expect(isHeartbeatAckText(text.replace(/no_reply/i, 'heartbeat_ok'))).toBe(silent);
});

test('knows the beginning of a silent reply by its capitals', () => {
  const texts = ['NO', ' NO_REP', 'NO_REPLY', 'N', 'no', 'NOT', 'NO '];
  expect(texts.map(isSilentReplyPrefixText)).toEqual([true, true, false, false, false, false, false]);
});

test.each([
  ['Done.\n\n NO_REPLY \n', 'Done.', 'Done.'],
  ['Done.\nno_re', 'Done.\nno_re', 'Done.'],
  ['Done.\nnot', 'Done.\nnot', 'Done.\nnot'],
  ['Done.\n', 'Done.', 'Done.\n'],
  ['NO_REPLY', 'NO_REPLY', 'NO_REPLY'],
  ['See NO_REPLY', 'See NO_REPLY', 'See NO_REPLY'],
])('%j without its silent line is %j, and %j while it streams', (text, stored, shown) => {
  expect(stripTrailingSilentReplyToken(text)).toBe(stored);
  expect(stripTrailingSilentReplyTail(text)).toBe(shown);
});

test('hides what the runtime says in the name of others, and only that', () => {
  const flush =
    'Pre-compaction memory flush. Store durable memories only in memory/2025-01-01.md. Reply with NO_REPLY.';
  const heartbeat =
    'Read HEARTBEAT.md if it exists. When reading HEARTBEAT.md, be brief. Do not infer or repeat old tasks from prior chats. Reply HEARTBEAT_OK.';
  expect([flush, heartbeat, 'HEARTBEAT_OK'].map(text => shouldSuppressHeartbeatText('user', text))).toEqual([
    true,
    true,
    false,
  ]);
  expect(['assistant', 'system', 'tool'].map(role => shouldSuppressHeartbeatText(role, '(HEARTBEAT_OK)'))).toEqual([
    true,
    true,
    false,
  ]);
  expect(['-- Compaction ==', 'compaction done'].map(isInternalCompactionSystemText)).toEqual([true, false]);
});
