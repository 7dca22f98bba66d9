/*
 * Checks how side questions are parsed, joined with excerpts and given earlier turns as context.
 * The helpers build short entries and read the turns back out of the finished prompt.
 */
import { describe, expect, test } from 'vitest';
import type { CoworkBtwEntry, CoworkSelectedTextSnippet } from '../records';
import { parseCoworkBtwCommand } from './command';
import { buildCoworkBtwComposerQuestion, buildCoworkBtwContextualQuestion } from './question';

/**
 * The question doubles as run id, and entries count as answered unless a case overrides the
 * status.
 */
const entry = (question: string, answer?: string, more: Partial<CoworkBtwEntry> = {}): CoworkBtwEntry => ({
  runId: question,
  sessionId: 's',
  status: 'answered',
  createdAt: 1,
  question,
  answer,
  ...more,
});
const snippet = {
  id: 'e',
  text: 'x',
  sourceType: 'assistant',
  sourceId: 'm',
  createdAt: 1,
} as CoworkSelectedTextSnippet;

/**
 * Cuts the JSON array out by the fixed words around it. It throws if the prompt holds no turns, so
 * use it only where at least one is expected.
 */
const turnsIn = (question: string) => JSON.parse(/newest: (\[.*\]) Current question: /.exec(question)![1]!);

describe('buildCoworkBtwContextualQuestion', () => {
  test('puts answered turns before the question, oldest first, on one line', () => {
    // B is left out because it failed and C because its answer is empty. The last entry has no
    // question of its own, so it gets the default one followed by its excerpt.
    const entries = [
      entry('A', 'a\n1'),
      entry('B', 'b', { status: 'failed' }),
      entry('C', ''),
      entry('', 'd', { selectedTextSnippets: [snippet] }),
    ];
    const question = buildCoworkBtwContextualQuestion(entries, 'what\n is "this"？');
    expect(question).not.toMatch(/[\r\n]/);
    expect(question.endsWith(' Current question: "what is \\"this\\"？"')).toBe(true);
    expect(turnsIn(question)).toEqual([
      { question: 'A', answer: 'a 1' },
      { question: expect.stringMatching(/^Analyze the selected text excerpt .* > x /), answer: 'd' },
    ]);
  });

  test('stops at the newest turn that does not fit', () => {
    // Going back from C, the answers of C and B take about 12,000 characters, which with a
    // question of 5,000 passes the limit of 16,000. A would still fit, but the search has ended at
    // B.
    const entries = [entry('A', 'a'), entry('B', 'b'.repeat(6_001)), entry('C', 'c'.repeat(6_000))];
    const question = buildCoworkBtwContextualQuestion(entries, 'q'.repeat(5_000));
    expect(turnsIn(question).map((turn: { answer: string }) => turn.answer.length)).toEqual([6_000]);
    // Here the question and C's answer make 16,000 by themselves, and the words around them go
    // over the limit, so the question stays bare.
    expect(buildCoworkBtwContextualQuestion(entries, 'q'.repeat(10_000))).toBe('q'.repeat(10_000));
    expect(buildCoworkBtwContextualQuestion([], ' q\nr ')).toBe('q r');
  });
});

test('asks about excerpts alone when the draft is empty', () => {
  expect(buildCoworkBtwComposerQuestion(' ', [])).toBe('');
  expect(buildCoworkBtwComposerQuestion(' ', [snippet])).toMatch(/^Analyze .*\n\n\[Selected text excerpts\]/);
});

// A null character does not count as a question, and a multiline command still returns its
// question beside the error.
test.each([
  ['  /BTW what is X?', { matched: true, question: 'what is X?' }],
  ['/btw', { matched: true, question: '', error: 'empty_question' }],
  ['/btw \0', { matched: true, question: '', error: 'empty_question' }],
  ['/side\nfoo', { matched: true, question: 'foo', error: 'multiline_unsupported' }],
  ['/btw foo\n', { matched: true, question: 'foo', error: 'multiline_unsupported' }],
  ['/btwx', { matched: false }],
  ['x /btw y', { matched: false }],
])('parses %j', (input, command) => {
  expect(parseCoworkBtwCommand(input)).toEqual(command);
});
