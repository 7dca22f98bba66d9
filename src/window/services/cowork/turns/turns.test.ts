/*
 * Checks how a flat list of chat messages becomes display items and then turns, and which messages
 * count as worth showing. Short strings stand for messages: `message` builds them, `show` writes
 * the resulting items back as strings, and `turnsOf` carries them on into turns. The tests on
 * changed messages rebuild after a small edit and compare with the earlier turns, by identity
 * where objects must be reused and by value where a shortcut must equal a full rebuild.
 */
import type { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { getContextCompactionMessageLabel } from './compactionLabel';
import { buildConversationTurns, getTurnMessageIds, replaceLastAnswer, reuseUnchangedTurns } from './conversationTurns';
import { buildDisplayItems } from './displayItems';
import { isRenderableAssistantOrSystemMessage } from './messageKinds';

/**
 * The first letter of an id picks the type, so an id in these tests has to begin with one of these
 * letters.
 */
const TYPES: Record<string, CoworkMessageType> = {
  u: 'user',
  a: 'assistant',
  c: 'tool_use',
  r: 'tool_result',
  s: 'system',
};

/** "c1:x" is a call with id "c1" for the tool use "x". */
function message(short: string, metadata: CoworkMessageMetadata = {}, content = short): CoworkMessage {
  // "c1" leaves `toolUseId` undefined and gets no such key at all, while "c1: " gets the blank
  // name " ". The rows on missing and on blank names depend on that difference.
  const [id = '', toolUseId] = short.split(':');
  const link = toolUseId === undefined ? {} : { toolUseId };
  // Each timestamp is 0, so only the position in the list can decide the order.
  return { id, type: TYPES[id[0]!]!, content, timestamp: 0, metadata: { ...link, ...metadata } };
}

const compaction = (id: string) => message(id, { kind: 'context_compaction' });
const silent = (id: string) => message(id, {}, 'NO_REPLY');

/** A call with its result is written "c1+r1". */
function show(messages: CoworkMessage[]): string {
  // A result that found no call comes back as a plain message item, so it shows as its bare id,
  // just like an unanswered call.
  return buildDisplayItems(messages)
    .map(item => {
      if (item.type === 'message') return item.message.id;
      return item.toolResult ? `${item.toolUse.id}+${item.toolResult.id}` : item.toolUse.id;
    })
    .join(' ');
}

// In 'c1 c2 r1 r2' the nameless r1 joins c2, the call right before it; r2 then finds that call
// answered and stands alone. A name bridges any distance, and the pair takes the call's place: r1
// moves up in front of a1 and a2.
test.each([
  ['nothing', [], ''],
  ['a named result far behind its call', ['c1:x', 'a1', 'a2', 'r1:x'], 'c1+r1 a1 a2'],
  ['two results of one call: the later one', ['c1:x', 'r1:x', 'r2:x'], 'c1+r2'],
  ['results without names: only the call right before', ['c1', 'c2', 'r1', 'r2'], 'c1 c2+r1 r2'],
  ['an unknown name after an unanswered call', ['c1:x', 'r1:y'], 'c1+r1'],
  ['a nameless result after an answer', ['c1', 'a1', 'r1'], 'c1 a1 r1'],
  ['a call that takes over a name', ['c1:x', 'c2:x', 'r1:x'], 'c1 c2+r1'],
  ['blank names', ['c1: ', 'a1', 'r1: '], 'c1 a1 r1'],
])('calls and results: %s', (_name, shorts, shown) => {
  expect(show(shorts.map(short => message(short)))).toBe(shown);
});

test('what means nothing to the user is left out and separates nothing', () => {
  // The nameless r1 can only join a call right before it, so this pairing shows that the silent
  // answer and the system note no longer count as lying between them.
  expect(show([message('c1'), silent('a1'), message('s1', {}, '== Compaction'), message('r1')])).toBe('c1+r1');
  expect(show([message('s1', { kind: 'context_compaction' }, 'compaction')])).toBe('s1');
});

function turnsOf(...messages: (CoworkMessage | string)[]) {
  const all = messages.map(entry => (typeof entry === 'string' ? message(entry) : entry));
  return buildConversationTurns(buildDisplayItems(all));
}

test('turns open with the user, and afresh where the context was compacted after an answer', () => {
  // s1 follows u1 with nothing answered yet and stays in that turn. s2 comes after the call c1 and
  // its result, so it opens a turn of its own, numbered on from the one that a1 opened without a
  // user. The ids cover the assistant's side only, which is why u2 has none.
  const turns = turnsOf('a1', 'u1', compaction('s1'), 'c1', 'r1', compaction('s2'), 'a2', 'u2');
  expect(turns.map(turn => [turn.id, [...getTurnMessageIds(turn)].join(' ')])).toEqual([
    ['orphan-0', 'a1'],
    ['u1', 's1 c1 r1'],
    ['orphan-1', 's2 a2'],
    ['u2', ''],
  ]);
  expect(turnsOf()).toEqual([]);
});

test('a changed message changes its own item and turn only', () => {
  // Both builds share these message objects, so only the copied a2 below differs by identity.
  const [u1, a1, u2, c2, a2] = ['u1', 'a1', 'u2', 'c2', 'a2'].map(id => message(id)) as CoworkMessage[];
  const before = turnsOf(u1!, a1!, u2!, c2!, a2!);
  const after = reuseUnchangedTurns(before, turnsOf(u1!, a1!, u2!, c2!, { ...a2!, content: 'more' }));
  expect(after[0]).toBe(before[0]);
  expect(after[1]).not.toBe(before[1]);
  expect(after[1]!.assistantItems[0]).toBe(before[1]!.assistantItems[0]);
  expect(after[1]!.assistantItems[1]).toMatchObject({ message: { content: 'more' } });
  // With a2 gone the second turn holds c2 alone; reuse must not bring the old item back.
  expect(reuseUnchangedTurns(before, turnsOf(u1!, a1!, u2!, c2!))[1]!.assistantItems).toHaveLength(1);
});

test.each([
  ['a longer answer', [message('a2', {}, 'more')], true],
  ['another answer in its place', [message('a3')], true],
  ['an answer that turns out silent', [silent('a2')], false],
  ['a further message', [message('a2'), message('a3')], false],
  ['a call in its place', [message('c2')], false],
])('the last answer alone is replaced for %s, if that comes to the same', (_what, changed, isShort) => {
  const earlier = [message('u1'), message('c1:x'), message('r1:x')];
  const before = [...earlier, message('a2')];
  const after = [...earlier, ...changed];
  const turns = replaceLastAnswer(turnsOf(...before), before, after);
  // Undefined tells the caller that the shortcut does not apply and the turns must be built in
  // full.
  expect(turns).toEqual(isShort ? turnsOf(...after) : undefined);
  // Only the first message is a new object here. That alone must rule the shortcut out, even in
  // the rows where the last answer could be replaced.
  const edited = [{ ...earlier[0]!, content: 'edited' }, ...after.slice(1)];
  expect(replaceLastAnswer(turnsOf(...before), before, edited)).toBeUndefined();
});

// Blank text hides a message unless it is marked as thinking or carries an error, and an error
// counts only as a string: the 7 does not.
test.each([
  [message('a1'), true],
  [message('a1', {}, ' \n'), false],
  [message('a1', { isThinking: true }, ''), true],
  [message('s1', { error: 'failed' }, ''), true],
  [message('s1', { error: 7 as never }, ''), false],
  [message('s1', { kind: 'fork_compaction_summary' }), false],
  [silent('a1'), false],
])('what can be shown (%#)', (shown, isShown) => {
  expect(isRenderableAssistantOrSystemMessage(shown)).toBe(isShown);
});

test('a compaction by hand is labelled with its outcome, any other by its state', () => {
  const label = (metadata: CoworkMessageMetadata, text: string) =>
    getContextCompactionMessageLabel(message('s1', metadata), text);
  // The same failed status gives the message's own text by hand and a fixed label when automatic.
  // An unheard-of status falls back to the text, and blank text without a status reads as
  // completed.
  expect(label({ mode: 'manual', status: 'failed' }, 'Nothing to do')).toBe('Nothing to do');
  expect(label({ mode: 'auto', status: 'failed' }, 'raw')).not.toBe('raw');
  expect(label({ status: 'unheard-of' }, 'raw')).toBe('raw');
  expect(label({}, ' ')).toBe(label({ status: 'completed' }, ''));
});
