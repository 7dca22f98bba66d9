/*
 * Checks which lists of excerpts are refused and with which error, which fields survive for each
 * kind of source, and how excerpts are quoted in the prompt. The cases start from one valid
 * excerpt and change only what they are about, so a refusal can be traced to that change.
 */
import { describe, expect, test } from 'vitest';
import type { CoworkSelectedTextSnippet } from '../records';
import { buildSelectedTextPromptSection, normalizeCoworkSelectedTextSnippets } from './selectedText';

const excerpt = (more: object = {}) => ({
  id: 'e',
  text: 't',
  sourceType: 'assistant',
  sourceMessageId: 'm',
  createdAt: 1,
  ...more,
});
/**
 * The source differs from call to call because equal texts of one source would be refused as
 * duplicates before the total is reached.
 */
const long = (chars: number, sourceMessageId: string) => excerpt({ text: 'x'.repeat(chars), sourceMessageId });

describe('normalizeCoworkSelectedTextSnippets', () => {
  // Some rows depend on the order of the checks: nine nulls give `too_many`, not `invalid`, since
  // the length is tested before the elements. The last row shows that a different `id` doesn't
  // make an excerpt distinct.
  test.each([
    ['a list that is none', {}, 'invalid'],
    ['nine elements, even invalid ones', Array(9).fill(null), 'too_many'],
    ['blank text', [excerpt({ text: ' \0 ' })], 'invalid'],
    ['a time given as text', [excerpt({ createdAt: '1' })], 'invalid'],
    ['an unknown source', [excerpt({ sourceType: 'web' })], 'invalid'],
    ['4,001 characters', [long(4_001, 'm')], 'too_long'],
    ['12,001 characters together', [long(4_000, 'a'), long(4_000, 'b'), long(4_000, 'c'), excerpt()], 'total_too_long'],
    ['the same text of one source twice', [excerpt(), excerpt({ id: 'f' })], 'duplicate'],
  ])('refuses %s', (_, list, error) => {
    expect(normalizeCoworkSelectedTextSnippets(list)).toEqual({ success: false, error });
  });

  test('takes what is at the limits, and no list at all', () => {
    // Three times 4,000 is exactly the 12,000 allowed together.
    const list = [long(4_000, 'a'), long(4_000, 'b'), long(4_000, 'c')];
    expect(normalizeCoworkSelectedTextSnippets(list).success).toBe(true);
    expect(normalizeCoworkSelectedTextSnippets(null)).toEqual({ success: true, snippets: [] });
  });

  test('gives each kind of source its fields', () => {
    // Without a `sourceType`, the `sourceMessageType` decides. The source id comes from the
    // trimmed artifact id, the path is cut to 2,048 characters, and the negative offset is left
    // out.
    const preview = {
      ...excerpt({ text: ' a\0b ', sourceType: undefined, sourceMessageType: 'artifact_text', artifactId: ' f1 ' }),
      sourcePath: 'p'.repeat(3_000),
      startOffset: -1,
      endOffset: 4,
    };
    expect(normalizeCoworkSelectedTextSnippets([excerpt({ sourceTitle: 'x' }), preview])).toEqual({
      success: true,
      snippets: [
        {
          id: 'e',
          text: 't',
          sourceMessageId: 'm',
          sourceMessageType: 'assistant',
          sourceId: 'm',
          sourceType: 'assistant',
          createdAt: 1,
        },
        {
          id: 'e',
          text: 'ab',
          sourceId: 'f1',
          sourceType: 'artifact_text',
          artifactId: 'f1',
          sourcePath: 'p'.repeat(2_048),
          createdAt: 1,
          endOffset: 4,
        },
      ],
    });
  });
});

test('quotes excerpts so that no line of them stands on its own', () => {
  const section = buildSelectedTextPromptSection([
    excerpt({ text: 'Use a cache.' }),
    excerpt({ text: 'a\r\n\nb', sourceType: 'artifact_markdown', sourceTitle: 'notes.md', sourcePath: '/w/notes.md' }),
  ] as CoworkSelectedTextSnippet[]);
  // The first two lines, heading and instruction, are skipped. The empty line inside the excerpt
  // must be quoted as well, and `\r\n` must leave no `\r` behind.
  expect(section.split('\n').slice(2)).toEqual([
    '',
    '[Excerpt 1 from assistant message]',
    '> Use a cache.',
    '[/Excerpt 1]',
    '',
    '[Excerpt 2 from markdown file notes.md]',
    'Source path: /w/notes.md',
    '> a',
    '> ',
    '> b',
    '[/Excerpt 2]',
  ]);
});
