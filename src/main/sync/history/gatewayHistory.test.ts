/*
 * Covers how a raw history message becomes an entry or is dropped, and how text and thoughts are
 * gathered from nested parts. In the first table, `undefined` means that the message gives no
 * entry.
 */
import { expect, test } from 'vitest';
import { extractOpenClawAssistantStreamParts } from './assistantStreamText';
import { extractGatewayHistoryEntry, extractGatewayMessageText, extractGatewayMessageThinking } from './gatewayHistory';

/**
 * As a user's message this becomes a system entry with only "Tea.", and a media path sent with it
 * is left out.
 */
const prompt = 'A scheduled reminder has been triggered. The reminder content is: Tea.';

// In the row with three media paths, the first and the third both have the key `/a/b.png`, so the
// third is dropped, and `c` borrows the only type. The last row gives nothing because the empty
// `MediaPaths` is a list and so is chosen before `mediaPaths`.
test.each<[Record<string, unknown>, object | undefined]>([
  [
    { role: 'Assistant ', content: ' hi ' },
    { role: 'assistant', text: 'hi' },
  ],
  [{ role: 'toolResult', content: 'x' }, undefined],
  [
    { role: 'user', content: [], text: 'hi' },
    { role: 'user', text: 'hi' },
  ],
  [
    { role: 'assistant', content: 'One line.\nNO_REPLY' },
    { role: 'assistant', text: 'One line.' },
  ],
  [{ role: 'assistant', content: '**no_reply**' }, undefined],
  [{ role: 'system', content: ' - Compaction - ' }, undefined],
  [
    { role: 'user', content: prompt, MediaPath: '/a' },
    { role: 'system', text: 'Tea.' },
  ],
  [
    { role: 'user', timestamp: 0, createdAt: '1700000000000', content: 'a' },
    { role: 'user', text: 'a', timestamp: 17e11 },
  ],
  [
    { role: 'user', timestamp: '2025-01-01T00:00:00Z', content: 'a' },
    { role: 'user', text: 'a', timestamp: 1735689600000 },
  ],
  [
    { role: 'user', timestamp: '-5', content: 'a' },
    { role: 'user', text: 'a' },
  ],
  [
    { role: 'assistant', content: 'a', usage: { inputTokens: 5 }, model: 'p/m' },
    { role: 'assistant', text: 'a', usage: { input: 5 }, model: 'p/m' },
  ],
  [
    { role: 'assistant', content: 'a', usage: {} },
    { role: 'assistant', text: 'a' },
  ],
  [
    { role: 'user', mediaPaths: ['/A/b.png', 'c', '\\a\\B.PNG'], MediaTypes: ['image/png'] },
    {
      role: 'user',
      text: '',
      mediaAttachments: [
        { localPath: '/A/b.png', mimeType: 'image/png' },
        { localPath: 'c', mimeType: 'image/png' },
      ],
    },
  ],
  [{ role: 'user', MediaPaths: [], mediaPaths: ['/a'] }, undefined],
])('%j gives %j', (message, entry) => {
  // `toEqual` treats an undefined property like an absent one, so this does not tell the two
  // apart.
  expect(extractGatewayHistoryEntry(message)).toEqual(entry);
});

/**
 * The second part has a text of its own besides nested parts, which shows the order: its own
 * fields first, then what is inside.
 */
const nested = {
  content: [
    { type: 'thinking', thinking: 'first' },
    { type: 'text', text: ' a ', parts: [{ text: 'b' }, { reasoning: 'then' }] },
    { type: 'toolCall', name: 'read', arguments: {} },
  ],
};

test('reads text and thoughts at any depth', () => {
  expect(extractGatewayMessageText(nested)).toBe('a\nb');
  expect(extractGatewayMessageThinking(nested)).toBe('first\n\nthen');
  // The stream reader takes `text` as well as `content`, so "own" comes first. The history reader
  // would use that field only if `content` gave nothing.
  expect(extractOpenClawAssistantStreamParts({ text: 'own', ...nested })).toEqual({
    text: 'own\na\nb',
    thinking: 'first\n\nthen',
  });
});

// `delta` is in neither list of the stream's shape and is ignored. The row with `candidates` is
// reached through three containers, one inside the other: `candidates`, `content` and `parts`.
test.each([
  [' bare ', { text: 'bare', thinking: '' }],
  [{ delta: 'x' }, { text: '', thinking: '' }],
  [
    { type: 'thinking', thinking: 't', text: 'x' },
    { text: 'x', thinking: 't' },
  ],
  [{ candidates: [{ content: { parts: [{ text: 'a' }, { text: 'b' }] } }] }, { text: 'a\nb', thinking: '' }],
  [{ response: { output_text: 'x' } }, { text: 'x', thinking: '' }],
])('a stream payload %j holds %j', (payload, parts) => {
  expect(extractOpenClawAssistantStreamParts(payload)).toEqual(parts);
});
