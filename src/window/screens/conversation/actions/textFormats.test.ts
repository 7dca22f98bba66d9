/*
 * Checks the texts of an export: Markdown and JSON of a session, the merging of stored and loaded
 * messages, and the names of files. The helpers build messages whose content is also their id, and
 * the translator returns its key, so the expected texts hold keys and not words of a language.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import {
  buildCoworkSessionJSON,
  buildCoworkSessionMarkdown,
  buildExportFileName,
  mergeCoworkTextExportMessages,
} from './textFormats';

const session = { title: 'Talk', createdAt: 0, updatedAt: 1, status: 'idle' as const };
const t = (key: string) => key;
const row = (type: CoworkMessage['type'], content: string, metadata?: any): CoworkMessage => ({
  id: content,
  type,
  content,
  metadata,
  timestamp: 2,
});
const snippets = ['a\nb\nc', 'd'].map(text => ({ text }));
/**
 * Drops the six lines of the head, from the title to the empty line after the rule, so the tests
 * compare only the messages.
 */
const markdown = (...messages: CoworkMessage[]) =>
  buildCoworkSessionMarkdown(session, messages, t).split('\n').slice(6);

test('a markdown text has what was said and done', () => {
  expect(buildCoworkSessionMarkdown(session, [], t)).toMatch(/^# Talk\n\n> coworkExportCreatedAt: .+\n\n---\n$/);
  expect(markdown(row('user', 'Go', { selectedTextSnippets: snippets }))).toEqual([
    '## 🧑 User',
    '',
    '### coworkSelectedTextExportHeading',
    '',
    '> a',
    '> b',
    '> c',
    '',
    '> d',
    '',
    'Go',
    '',
  ]);
  // The second call has no metadata and leaves nothing in the text.
  expect(markdown(row('tool_use', 'x', { toolName: 'exec', toolInput: { a: 1 } }), row('tool_use', 'y'))).toEqual([
    '### 🔧 Tool: exec',
    '',
    '```json',
    '{',
    '  "a": 1',
    '}',
    '```',
    '',
  ]);
  const long = markdown(row('tool_result', 'x'.repeat(2_001)), row('system', 'no'));
  // One character over the limit of 2000 brings the cut and its note. The first three lines,
  // before the content, are skipped, and the system message is left out.
  expect(long.slice(3)).toEqual(['x'.repeat(2_000), '... (truncated)', '```', '']);
  expect(markdown(row('tool_result', 'x'.repeat(2_000)))[3]).toBe('x'.repeat(2_000));
});

test('a JSON text has everything', () => {
  // Unlike Markdown, JSON keeps system messages. An empty list of snippets adds no field.
  const text = buildCoworkSessionJSON(session, [row('system', 'Hm'), row('user', 'Go', { selectedTextSnippets: [] })]);
  expect(JSON.parse(text)).toEqual({
    title: 'Talk',
    createdAt: '1970-01-01T00:00:00.000Z',
    updatedAt: '1970-01-01T00:00:00.001Z',
    status: 'idle',
    messages: [
      { type: 'system', content: 'Hm', timestamp: '1970-01-01T00:00:00.002Z' },
      { type: 'user', content: 'Go', timestamp: '1970-01-01T00:00:00.002Z' },
    ],
  });
});

test('what the window has is newer than what is stored', () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(id => row('user', id)) as [CoworkMessage, ...CoworkMessage[]];
  // The same id with other content: the loaded version takes the place of the stored one, and a
  // message known only to the window is added at the end.
  const newer = { ...b!, content: 'B' };
  expect(mergeCoworkTextExportMessages([a, b!, c!], [newer, c!, d!])).toEqual([a, newer, c, d]);
});

// The cases are characters that do not belong in a file name, a title of which nothing remains,
// and one that is too long. The last keeps 40 whole emoji, which are 160 bytes in UTF-8.
test.each([
  ['Fix: a/b?', 'Fix a b-2026-01-02.md'],
  [' .. ', 'session-2026-01-02.md'],
  ['🎉'.repeat(300), `${'🎉'.repeat(40)}-2026-01-02.md`],
])('%j gives a file name', (title, name) => {
  expect(buildExportFileName(title, 'md', new Date('2026-01-02T03:04:05Z'))).toBe(name);
});
