import type { CoworkMessage } from '@shared/cowork/records';
import { i18nService } from '@window/services/i18n';
import { cleanTerminalText } from '@window/services/terminalText';
import { beforeAll, describe, expect, test } from 'vitest';
import { extractDiffFromToolInput, findFirstLine } from './editDiffs';
import { getToolInputSummary } from './inputSummary';
import { computeDiffLines, greedyDiff } from './lineDiff';
import { getToolDisplayName } from './names';
import { getToolResultCollapsedDisplay } from './result';
import { parseTodoWriteItems } from './todoList';

// Expected texts such as 'Untitled item' are English, so the language has to be set before the
// first test runs.
beforeAll(() => i18nService.setLanguage('en', { persist: false }));

// 'WebSearch' has no label and keeps its spelling. 'constructor' would yield an inherited function
// if the tables were read without an own-property check.
test.each([
  [undefined, 'Tool'],
  ['read_file', 'Read'],
  ['Read File', 'Read'],
  ['sessions_spawn', 'Subagent'],
  ['WebSearch', 'WebSearch'],
  ['constructor', 'constructor'],
])('%s is called %s', (name, expected) => expect(getToolDisplayName(name)).toBe(expected));

test.each([
  ['cron', {}, null],
  ['cron', { action: 'add', job: { name: 'Daily' } }, 'add · Daily'],
  ['cron', { action: 'run', jobId: 'j1' }, 'run · j1'],
  ['cron', { action: 'wake' }, 'wake'],
  ['exec', { cmd: 'ls' }, 'ls'],
  ['exec', { commands: ['cd a', 1, 'ls'] }, 'cd a && ls'],
  ['write', { content: 'first\nsecond' }, 'first'],
  ['process', { session_id: 's' }, 's'],
  ['sessions_spawn', {}, ''],
  [
    'AskUserQuestion',
    { questions: [{ question: 'Which colour?' }, null, { question: 'How many?' }] },
    'Which colour? · How many?',
  ],
  [
    'TodoWrite',
    { todos: [{ content: 'Test', status: 'In-Progress' }, { status: 'done' }] },
    '2 items · 0 done · 1 in progress · 1 to do · Test',
  ],
  ['TodoWrite', { todos: 'all' }, null],
  ['toString', { a: 1 }, null],
])('%s %j is summed up as %j', (name, input, expected) => expect(getToolInputSummary(name, input)).toBe(expected));

test('names tasks without a text', () => {
  expect(parseTodoWriteItems({ todos: [null, { status: 'completed' }] })).toEqual([
    { primaryText: 'Untitled item', secondaryText: null, status: 'completed' },
  ]);
});

describe('results', () => {
  const result = (content: string, metadata = {}): CoworkMessage => ({
    id: 'r',
    type: 'tool_result',
    timestamp: 0,
    content,
    metadata,
  });

  test('are whole up to a size, and a beginning beyond it', () => {
    // The longest text that is shown whole. It has no line break and so counts as one line.
    expect(getToolResultCollapsedDisplay(result('x'.repeat(20_000)))).toMatchObject({ lineCount: 1, isLarge: false });
    const large = getToolResultCollapsedDisplay(result('x'.repeat(20_001)));
    expect(large).toMatchObject({ lineCount: 0, isLarge: true, sizeLabel: '20 KB' });
    expect(large.text).toHaveLength(2000);
  });

  test('may be no more than an error', () => {
    expect(getToolResultCollapsedDisplay(result('', { error: 'denied' })).text).toBe('denied');
  });

  // A lone carriage return goes back to the start of the line and later text overwrites what
  // stands there: 'short' replaces five of the nine characters of 'long line' and leaves 'line'.
  // Before a line feed it is just part of the line break.
  test.each([
    ['\u001b[31mred\u001b[0m', 'red'],
    ['10%\r50%\r100%\nnext', '100%\nnext'],
    ['long line\rshort', 'shortline'],
    ['a\r\nb\r\n', 'a\nb\n'],
    ['\u001b]0;title\u0007text\u0000', 'text'],
  ])('%j is read as %j', (text, expected) => expect(cleanTerminalText(text)).toBe(expected));
});

describe('changes of a text', () => {
  test('stand in order, what went away first', () => {
    // The exact comparison walks from the end and takes the added line first when both ways are
    // equal; the final reversal then puts the removed line ahead of it.
    expect(computeDiffLines('a\nb\nc', 'a\nx\nc').map(({ type, oldLineNo, newLineNo }) => [type, oldLineNo, newLineNo]))
      .toEqual([['context', 1, 1], ['removed', 2, null], ['added', null, 2], ['context', 3, 3]]); // biome-ignore format: one line each
  });

  test('are found in long texts too', () => {
    const lines = Array.from({ length: 1000 }, (_, index) => `line ${index}`);
    const changed = lines.filter((_, index) => index !== 500).concat('new');
    const diff = greedyDiff(lines, changed).filter(({ type }) => type !== 'context');
    expect(diff.map(({ type, text }) => `${type} ${text}`)).toEqual(['removed line 500', 'added new']);
  });

  test('come from the input of editing tools alone', () => {
    // The second edit lacks its new text and is dropped. The third has an empty one, which is a
    // valid deletion.
    const edits = [{ oldText: 'a', newText: 'b' }, { oldText: 'c' }, { old_str: 'd', new_str: '' }];
    expect(extractDiffFromToolInput('MultiEdit', { path: 'x', edits })).toEqual([
      { filePath: 'x', oldStr: 'a', newStr: 'b' },
      { filePath: 'x', oldStr: 'd', newStr: '' },
    ]);
    expect(extractDiffFromToolInput('edit', { edits: 'none' })).toBeNull();
    expect(extractDiffFromToolInput('write', { old_str: 'a', new_str: 'b' })).toBeNull();
  });
});

test.each([
  ['  return 2;\n}\n', 41],
  ['turn 2', 41],
  ['b', undefined],
  ['', undefined],
  ['return 3;', undefined],
])('the file has the edit %j at line %s', (newText, line) => {
  const result = 'Edited a.ts:\n40: function b() {\n41:   return 2;\n42: }\n43: \n…\n90: b();';
  expect(findFirstLine(result, newText)).toBe(line);
});
