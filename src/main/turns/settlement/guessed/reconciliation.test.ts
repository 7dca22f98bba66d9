/*
 * Pins down the limits by which stored rows are matched with a final answer, and the choice
 * between streamed and final text.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import {
  findRedundantFinalPrefixMessageId,
  findReusableFinalAssistantMessageId,
  isRedundantFinalPrefixSegment,
  pickPersistedAssistantSegment,
} from './reconciliation';

/**
 * Builds a message from `type:content:flag`. The whole text doubles as the id, so expected ids can
 * be written as row texts, and a non-empty third part marks a thought.
 */
const row = (text: string): CoworkMessage => {
  const [type, content = '', isThinking] = text.split(':');
  return {
    id: text,
    type: type as CoworkMessage['type'],
    content,
    timestamp: 0,
    ...(isThinking && { metadata: { isThinking: true } }),
  };
};

// With a minimum share of 0.35, a final of 200 needs 70 characters and 80 suffice, while one of
// 229 needs 80.15 and 80 fail. 79 misses the minimum length, and at 80 of 80 the final adds
// nothing.
test.each([
  [80, 200, true],
  [79, 200, false],
  [80, 229, false],
  [80, 80, false],
])('a segment of %i characters that begins a final of %i is redundant: %s', (segment, final, redundant) => {
  expect(isRedundantFinalPrefixSegment(` ${'x'.repeat(segment)}\n`, 'x'.repeat(final))).toBe(redundant);
});

test('looks for the repeated segment in this turn alone, past thoughts and tools', () => {
  const start = 'x'.repeat(90);
  const final = `${start} and more`;
  const messages = [`assistant:${start}`, 'tool_use:t', 'assistant:hm:thinking', `assistant:${final}`].map(row);
  expect(findRedundantFinalPrefixMessageId(messages, messages[3]!.id, final)).toBe(messages[0]!.id);
  // A prompt between the two rows puts the first one in an earlier turn, so it must stay.
  const earlier = [messages[0]!, row('user:u'), messages[3]!];
  expect(findRedundantFinalPrefixMessageId(earlier, messages[3]!.id, final)).toBeNull();
});

// Only the last two rows count, so a second row behind the answer already hides it.
test.each([
  [['assistant:Yes'], 'assistant:Yes'],
  [['assistant:Yes', 'user:u'], 'assistant:Yes'],
  [['assistant:Yes', 'user:u', 'tool_use:t'], null],
  [['assistant:Yes:thinking'], null],
  [['assistant:Yes', 'assistant:No'], null],
])('behind %j the answer "Yes" is in %j', (rows, id) => {
  expect(findReusableFinalAssistantMessageId(rows.map(row), ' Yes ')).toBe(id);
});

test.each([
  ['', ' ', true, 'both_empty'],
  [' ', 'final', true, 'final_only'],
  ['streamed', '', false, 'previous_only'],
  ['streamed', 'final', true, 'stream_authority_same_or_longer'],
  ['short', 'longer final', true, 'stream_shorter_prefer_chat_final'],
  ['streamed', 'final', false, 'chat_path_prefer_final'],
])('of %j and %j (streamed: %s) the choice is %s', (previous, final, streamed, reason) => {
  expect(pickPersistedAssistantSegment(previous, final, streamed).reason).toBe(reason);
});
