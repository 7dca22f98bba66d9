/*
 * Pins down the search through old messages by calling its one exported function with small
 * hand-made capsules and messages. The helpers fill in the fields that the search reads, and
 * reduce its answer to the lines after the opening. The cases fix which messages take part, in
 * what order they come, and what of their text may be shown.
 */
import type { CoworkContinuityCapsule, CoworkMessage } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import { buildCoworkTopKEvidenceBridgeResult } from './evidence';

/**
 * The compaction stands at 100, so a message takes part up to that timestamp. `more` overrides
 * single fields.
 */
const capsule = (more: object = {}) =>
  ({
    lastCompactedAt: 100,
    nextSteps: [],
    openQuestions: [],
    completedFacts: [],
    touchedFiles: [],
    ...more,
  }) as unknown as CoworkContinuityCapsule;
const row = (type: CoworkMessage['type'], content: string, timestamp = 1, metadata?: CoworkMessage['metadata']) => ({
  id: content,
  type,
  content,
  timestamp,
  metadata,
});
/**
 * Drops the two opening lines. An empty bridge splits into one empty string, so nothing found
 * gives an empty array.
 */
const find = (prompt: string, messages: CoworkMessage[], state = capsule()) =>
  buildCoworkTopKEvidenceBridgeResult({ messages, prompt, capsule: state }).bridge.split('\n').slice(2);

test('shows the best messages of before the compaction, the newer of two equals first', () => {
  const messages = [
    row('user', 'The English word for it is plum', 1),
    row('tool_result', 'src/a.ts: TypeError here', 2, { toolName: 'exec' }),
    row('assistant', 'Nothing of interest'),
    row('user', 'The english word for it is PLUM', 3),
    row('user', 'What was the english plum error in src/a.ts?', 4),
    row('user', 'english plum error', 101),
    row('system', 'english plum error'),
  ];
  // The tool result leads with at least 8 points: 2 for its type, 4 for the error term "error"
  // inside "typeerror", and 1 each for the words "error" and "src". The two user messages have 6
  // each, and only their age parts them. The message at 4 is the prompt itself once blanks are
  // collapsed, the one at 101 is too late, and `system` has no weight.
  expect(find('What was the english  plum error in src/a.ts?', messages)).toEqual([
    'Evidence 1 - tool result: exec:',
    'src/a.ts: TypeError here',
    'Evidence 2 - user message:',
    'The english word for it is PLUM',
    'Evidence 3 - user message:',
    'The English word for it is plum',
  ]);
});

// The bare "go on" case just reaches the minimum of 4: 2 for a user message, and 1 each for
// "invoices" and "billing" from the next steps.
test.each<[what: string, prompt: string, text: string, isFound: boolean, state?: object]>([
  ['synonyms of another language', '把简历改成英文', 'My resume is in english, and so is the cv', true],
  [
    'what is still open, for a bare "go on"',
    '继续',
    'The invoices lie in billing',
    true,
    { nextSteps: ['send invoices from billing'] },
  ],
  ['a file that is named without its folder', 'see src/plans/a.ts', 'It stands in a.ts', true],
  ['nothing for stop words alone', 'what about this', 'what about this then', false],
  ['nothing before a compaction', 'plum english', 'plum english resume', false, { lastCompactedAt: undefined }],
])('finds %s', (_what, prompt, text, isFound, state) => {
  expect(find(prompt, [row('user', text)], capsule(state)).length > 0).toBe(isFound);
});

// The underscore counts as a word character, so `my_password_hint` is no match for the pattern and
// stays. Taking the excerpt as the second line works because the excerpt is itself a single line.
test('hides lines with secrets, and cuts what is long', () => {
  const text = `The plum server\npassword: 1234\nmy_password_hint ${'x '.repeat(600)}`;
  const [, excerpt = ''] = find('which plum server has the error', [row('user', text)]);
  expect(excerpt).toMatch(/^The plum server \[redacted sensitive line\] my_password_hint/);
  expect(excerpt.length).toBeLessThanOrEqual(560);
});
