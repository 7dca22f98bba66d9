/*
 * Covers the comparison of a stored conversation with the runtime's record: aligning the ends,
 * passing on times, comparing attachments, and choosing and cleaning the messages to compare.
 * Conversations are written as short words, which `entries` turns into messages.
 */
import { describe, expect, test } from 'vitest';
import { stripQQBotSystemPrompt } from './qqBotText';
import {
  applyLocalTimestampsToEntries,
  buildGatewayMediaMetadata,
  buildLocalReconciledEntries,
  type ConversationEntry,
  findTailAlignment,
  getLocalMediaAttachmentsKey,
  getReconciliationTailState,
} from './reconciliation';

/** "u:a" is a user's "a", "b" an assistant's "b". */
const entries = (words: string): ConversationEntry[] =>
  words
    .split(' ')
    .filter(Boolean)
    .map(word => (word.startsWith('u:') ? { role: 'user', text: word.slice(2) } : { role: 'assistant', text: word }));

// With `b1` stored and `b2` in the history, no run of entries overlaps, but the question `c` is at
// 2 locally and at 1 in the history. The entry before it differs, so the alignment moves back by
// one to [1, 0]. If `b2` is stored as well, that entry matches and the alignment stays at [2, 1].
test.each<[local: string, authoritative: string, alignment?: [number, number], isInSync?: boolean]>([
  ['u:a b', '', undefined],
  ['', 'u:a', [0, 0]],
  ['u:a b', 'u:a b u:c', [0, 0]],
  ['u:x y u:a b', 'u:a b u:c d', [2, 0], false],
  ['u:x y u:a b', 'u:a b', [2, 0], true],
  ['u:a b1 u:c d1', 'b2 u:c d2', [1, 0], false],
  ['u:a b2 u:c d1', 'b2 u:c d2', [2, 1], false],
  ['u:a b', 'c d', [0, 0]],
  ['u:a b', 'u:c d', undefined],
])('%j and %j', (localWords, authWords, alignment, isInSync) => {
  const [local, auth] = [entries(localWords), entries(authWords)];
  const found = findTailAlignment(local, auth);
  expect(found && [found.localIdx, found.authIdx]).toEqual(alignment);
  // No state is expected without an alignment or at [0, 0], so those rows leave `isInSync` out.
  expect(getReconciliationTailState(local, auth, found)?.isInSync).toBe(isInSync);
});

test('entries without a time get that of the same local one, each once', () => {
  const local = entries('u:a u:a').map((entry, index) => ({ ...entry, timestamp: index + 1 }));
  const [first, ...rest] = entries('u:a u:a u:a u:a');
  // The first entry keeps its own 9 and uses up no local time. The next two take 1 and 2 in order,
  // and nothing is left for the fourth.
  const all = applyLocalTimestampsToEntries([{ ...first!, timestamp: 9 }, ...rest], local);
  expect(all.map(({ timestamp }) => timestamp)).toEqual([9, 1, 2, undefined]);
});

describe('attachments', () => {
  const key = (...attachments: unknown[]) => getLocalMediaAttachmentsKey({ localMediaAttachments: attachments });
  test('are the same in any order and notation', () => {
    const [a, b] = [{ localPath: 'C:\\A.png', mimeType: 'Image/PNG' }, { localPath: '/b' }];
    // The object without a path and the 7 are ignored, and case, slashes and outer spaces make no
    // difference.
    expect(key(a, b, {}, 7)).toBe(key(b, { localPath: 'c:/a.png', mimeType: 'image/png ' }));
    // The type is part of the key, so the same path without one is another attachment.
    expect(key(a)).not.toBe(key({ localPath: 'c:/a.png' }));
    expect(getLocalMediaAttachmentsKey([])).toBe('');
  });
  test('of the history need a path', () => {
    const entry = { role: 'user', text: '' } as const;
    // A path of spaces is empty once trimmed, and without any attachment left there is no metadata
    // at all.
    expect(buildGatewayMediaMetadata({ ...entry, mediaAttachments: [{ localPath: ' ' }] })).toBeUndefined();
    expect(buildGatewayMediaMetadata({ ...entry, mediaAttachments: [{ localPath: '/x/a.png' }] })).toEqual({
      localMediaAttachments: [{ localPath: '/x/a.png', name: 'a.png' }],
    });
  });
});

test('internal traffic and empty messages are no entries', () => {
  const message = (type: any, content: string, metadata?: any) => ({
    id: 'm',
    type,
    content,
    timestamp: 1,
    metadata,
  });
  // The tool message has another role, and the blank answer has neither text nor attachments. The
  // last message has no text either but stays because of its attachment.
  const found = buildLocalReconciledEntries([
    message('user', ' Hello '),
    message('assistant', 'HEARTBEAT_OK'),
    message('tool_use', 'x'),
    message('assistant', ' '),
    message('user', '', { localMediaAttachments: [{ localPath: '/a' }] }),
  ]);
  expect(found.map(({ text }) => text)).toEqual(['Hello', '']);
});

// In the row with instructions, the last part that does not look like one is "My words".
// Everything from there on is kept, even the heading in brackets after it. A message with nothing
// but the routing prefix gives an empty text.
test.each([
  ['[QQBot] to=abc', ''],
  ['[QQBot]to=abc\n\nHi there', 'Hi there'],
  ['noise [QQBot user message] Hi', 'Hi'],
  ['[QQBot instructions]\n\n1. Be kind\n\n\u26a0 Careful\n\nMy words\n\n\u3010end', 'My words\n\n\u3010end'],
  ['Just text', 'Just text'],
])('the words of %j are %j', (message, words) => {
  expect(stripQQBotSystemPrompt(message)).toBe(words);
});
