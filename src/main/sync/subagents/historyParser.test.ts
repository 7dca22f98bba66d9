/*
 * Checks how raw history records become messages, how wrapped user text is reduced to what was
 * said, and how both feed the sync plan. The parser gets a fixed id and a fixed start time, which
 * makes the timestamps predictable. The last test stores a plan's result and plans again, to show
 * that the sync comes to rest.
 */
import { expect, test } from 'vitest';
import { buildSubagentChildHistorySyncPlan } from './childHistorySync';
import { normalizeSubagentVisibleUserText, parseSubagentGatewayHistoryMessages } from './historyParser';

const parse = (...history: unknown[]) =>
  parseSubagentGatewayHistoryMessages(history, { makeId: () => 'id', startTime: 1_000 });
/**
 * The id doubles as the input's path, so two calls differ in both.
 */
const call = (id: string) => ({ type: 'tool_use', id, name: 'read', input: { path: id } });

test('keeps the order of one message’s parts, with and without a time', () => {
  const content = [{ type: 'text', text: ' Looking. ' }, call('a'), call('b')];
  // The message after it never has a time, which shows where the clock goes on: after parts at
  // 5000, 5001 and 5002 it gets 5003.
  const times = (timestamp?: number) =>
    parse({ role: 'assistant', content, timestamp }, { role: 'user', content: 'x' }).map(each => each.timestamp);
  expect(parse({ role: 'assistant', content }).map(({ type }) => type)).toEqual(['assistant', 'tool_use', 'tool_use']);
  expect(times()).toEqual([1_000, 1_001, 1_002, 1_003]);
  expect(times(5_000)).toEqual([5_000, 5_001, 5_002, 5_003]);
});

/**
 * The content is empty, so the first message can come from the call alone.
 */
const inputOf = (block: object) => parse({ role: 'assistant', content: [], tool_calls: [block] })[0]?.metadata;

// The rows cover JSON text inside "function", text that does not parse and yields an empty input,
// a record under "args", and a call recognised by its type although it has no name.
test.each([
  ['JSON text', { id: 'a', function: { name: 'exec', arguments: '{"command":"ls"}' } }, 'exec', { command: 'ls' }],
  ['broken JSON', { id: 'a', function: { name: 'exec', arguments: '{"command' } }, 'exec', {}],
  ['a record', { type: 'toolCall', toolName: ' glob ', args: { pattern: '*' } }, 'glob', { pattern: '*' }],
  ['a call without a name', { type: 'tool_call', toolCallId: 'a' }, 'tool', {}],
])('reads the input of a call from %s', (_, block, toolName, toolInput) => {
  expect(inputOf(block)).toMatchObject({ toolName, toolInput });
});

// Both copies have the same id, which is what makes them one call.
test('takes a call that stands in two places once', () => {
  expect(parse({ role: 'assistant', content: [call('a')], tool_calls: [call('a')] })).toHaveLength(1);
});

// In the first row the line of tildes is skipped and "npm test" is taken. The tool's name is
// matched without regard to case but kept as written, and for tools other than exec a plus sign
// means nothing.
test.each([
  ['exec', 'noise\n + ~~~\n+  npm test\nok', { command: 'npm test' }],
  ['Exec', 'ok', {}],
  ['read', '+ npm test', {}],
])('makes up the missing call of a result: %s', (toolName, content, toolInput) => {
  const result = { role: 'toolResult', toolName, toolCallId: 'a', content, is_error: true };
  // Two results with one id give three messages: the made-up call stands before the first result,
  // and the second finds the id known. A result in a message of its own carries no error flag.
  const [made, kept, again] = parse(result, result);
  expect(made).toMatchObject({ type: 'tool_use', metadata: { toolName, toolInput, inferredFromResult: true } });
  expect([kept, again].map(each => [each!.type, each!.metadata!.isError])).toEqual([
    ['tool_result', undefined],
    ['tool_result', undefined],
  ]);
});

test('parts results from what the user says, and leaves out internal traffic', () => {
  // Here the result is a block within a user message, where the error flag is kept.
  const result = { type: 'tool_result', tool_use_id: 'a', content: 'no such file', is_error: true };
  const messages = parse(
    { role: 'assistant', content: [call('a')] },
    { role: 'user', content: [result, { type: 'text', text: 'Go on.' }] },
    { role: 'assistant', content: 'HEARTBEAT_OK' },
    { role: 'developer', content: 'hidden' },
    { content: [{ type: 'text', text: 'loose' }, call('b')] },
    'nothing',
  );
  // The result comes before the user's text. The heartbeat, the unknown role and the plain string
  // leave nothing, while blocks without a role are read one by one.
  expect(messages.map(({ type, content }) => [type, content])).toEqual([
    ['tool_use', ''],
    ['tool_result', 'no such file'],
    ['user', 'Go on.'],
    ['assistant', 'loose'],
    ['tool_use', ''],
  ]);
  expect(messages[1]!.metadata).toEqual({ toolResult: 'no such file', toolUseId: 'a', isError: true });
});

// The request marker wins over the task marker. In the third row nothing but spaces follows it, so
// the task's text is used and still contains the marker. Text without markers keeps its outer
// spaces.
test.each([
  ['Context\n[Current user request]\n Why? ', 'Why?'],
  ['[Subagent Task]\nCount.\n\n Begin. Execute the assigned task to completion.\nmore', 'Count.'],
  ['[Subagent Task] Count. [Current user request]  ', 'Count. [Current user request]'],
  [' as it is ', ' as it is '],
])('shows what was said: %j', (text, shown) => {
  expect(normalizeSubagentVisibleUserText(text)).toBe(shown);
});

test('mirrors a child’s history and finds it in sync the second time', () => {
  // The first message is stored wrapped, the third has no counterpart in the history, and the
  // system message must not count.
  const stored = [
    { id: '1', type: 'user' as const, content: '[Subagent Task]\nCount.', timestamp: 1 },
    { id: '2', type: 'assistant' as const, content: 'Three.', timestamp: 2, metadata: { usage: {} } },
    { id: '3', type: 'user' as const, content: 'Again.', timestamp: 3 },
    { id: '4', type: 'system' as const, content: 'Notice', timestamp: 4 },
  ];
  const history = [
    { role: 'user', content: 'wrapped' },
    { role: 'assistant', content: [{ type: 'text', text: 'Three.' }, call('a')] },
  ];
  // "Count." replaces the reported "wrapped", and "Again." goes to the end. With the answer and
  // its call, whose content is empty, that makes four entries.
  const plan = buildSubagentChildHistorySyncPlan(stored, history);
  expect(plan).toMatchObject({ changed: true, cursor: 4 });
  expect(plan.entriesToStore.map(({ content }) => content)).toEqual(['Count.', 'Three.', '', 'Again.']);

  const mirrored = plan.entriesToStore.map((entry, index) => ({ ...entry, id: String(index) }));
  // The stored entries now have the order and metadata that the plan produces, so nothing changes.
  expect(buildSubagentChildHistorySyncPlan(mirrored, history)).toMatchObject({ changed: false, cursor: 4 });
  expect(buildSubagentChildHistorySyncPlan([], [])).toMatchObject({ changed: false, cursor: 0 });
});
