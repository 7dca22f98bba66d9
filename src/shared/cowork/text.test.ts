/*
 * Covers the helpers that turn message text into short labels, along with NUL removal and the
 * agent id check. Each label function takes a fallback, which it returns when cleaning leaves
 * nothing.
 */
import { describe, expect, test } from 'vitest';
import { isValidAgentId } from './agentId';
import { getCoworkRailPreview } from './railPreview';
import { buildSessionTitleFromInput, buildSessionTitleFromPrompt } from './sessionTitle';
import { stripNullChars } from './text';

test('removes NUL and nothing else', () => {
  expect(stripNullChars('a\0b\x01')).toBe('ab\x01');
});

describe('getCoworkRailPreview', () => {
  // `Summary` is dropped only as a whole word: `Summaryx` stays, but in `Summary为此` the Chinese
  // character ends the word.
  test.each([
    ['## Summary: Add login', 'Add login'],
    ['**Bold** text with `code`', 'Bold text with'],
    ['<proposed_plan>\n# Plan\nStep', 'Plan Step'],
    ['<PROPOSED_PLAN id=1>Key changes：x</proposedplan>', 'x'],
    ['go <proposed_plan', 'go'],
    ['see [docs](guide.md), a > b', 'see docs, a b'],
    ['Summaryx of it', 'Summaryx of it'],
    ['Summary为此', '为此'],
    ['```only code```', 'Turn 1'],
    ['', 'Turn 1'],
    ['x'.repeat(60), 'x'.repeat(50)],
  ])('%j', (content, preview) => {
    expect(getCoworkRailPreview(content, 'Turn 1')).toBe(preview);
  });
});

describe('buildSessionTitleFromInput', () => {
  // The limit of 50 counts code points after blanks are collapsed, so 49 letters and two emojis
  // keep one emoji. `/goal start` with nothing after it stays, as the pattern needs a blank there.
  test.each([
    ['/goal start   Fix  the\nbuild', 'Fix the build'],
    [`${'a'.repeat(48)} bcd`, `${'a'.repeat(48)} b`],
    [`${'a'.repeat(49)}😀😀`, `${'a'.repeat(49)}😀`],
    [' \n ', 'New'],
    ['/goal start  ', 'New'],
    ['/goal start', '/goal start'],
    [undefined, 'New'],
  ])('%j', (input, title) => {
    expect(buildSessionTitleFromInput(input, 'New')).toBe(title);
  });
});

test.each([
  ['look\n\nInput file: /tmp/a.txt\n输入文件夹: C:\\b', 'look'],
  ['Input file: /tmp/a.txt\nInput folder: C:\\My work\\', 'a.txt, My work'],
  ['/goal Fix it', 'Fix it'],
  ['', 'New'],
])('the title for the prompt %j has its words, not the lines that name files', (prompt, title) => {
  expect(buildSessionTitleFromPrompt(prompt, 'New')).toBe(title);
});

// 64 characters is the longest id accepted, and a trailing line break is refused too.
test.each([
  ['main', true],
  ['Code.Helper_2-x', true],
  ['a'.repeat(64), true],
  ['a'.repeat(65), false],
  ['', false],
  ['..', false],
  ['../x', false],
  ['a:b', false],
  ['名', false],
  ['a\n', false],
  [undefined, false],
])('%j as an agent id: %s', (id, valid) => {
  expect(isValidAgentId(id)).toBe(valid);
});
