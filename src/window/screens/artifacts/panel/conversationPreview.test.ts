/*
 * Checks which messages the preview keeps, in what order, and how far it shortens them.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { getExpandedConversationPreview } from './conversationPreview';

/**
 * The id is the start of the text, and the cast allows a record with only the fields needed here.
 */
const say = (type: CoworkMessage['type'], content: string, isThinking = false) =>
  ({ id: content.slice(0, 3), type, content, timestamp: 0, metadata: { isThinking } }) as CoworkMessage;

test('the preview of a covered conversation ends with what was said last', () => {
  // Read from the end, the blank answer, the thought and the tool result drop out. The long answer
  // and the users' 8 to 4 make six, so 0 to 3 are never reached.
  const messages = [
    ...Array.from({ length: 9 }, (_, index) => say('user', `${index}`)),
    say('tool_result', 'a result'),
    say('assistant', `**Done**,\n\nsee [it](/w/a.md). ${'More words. '.repeat(100)}`),
    say('assistant', 'hm', true),
    say('assistant', ' \n'),
  ];
  const { latest, items } = getExpandedConversationPreview(messages)!;
  expect(items.map(({ summary }) => summary.slice(0, 21))).toEqual(['4', '5', '6', '7', '8', 'Done, see it. More wo']);
  expect([latest.role, latest.summary.length]).toEqual(['assistant', 160]);
  expect(getExpandedConversationPreview([say('system', 'x')])).toBeUndefined();
});
