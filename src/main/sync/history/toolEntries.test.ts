/*
 * Checks which tool calls are found in small made-up histories, and with what name, arguments and
 * place. The helpers build the messages: `says` holds the blocks of an assistant message, `call`
 * is one such block, and `result` is a message of its own.
 */
import { expect, test } from 'vitest';
import { collectBackfillableHistoryToolEntries } from './toolEntries';

const call = (id: string, name: string, args: unknown = {}) => ({ type: 'toolCall', id, name, arguments: args });
const says = (...content: object[]) => ({ role: 'assistant', content });
const result = (id: string, text: string, more = {}) => ({
  role: 'toolResult',
  toolCallId: id,
  content: text,
  ...more,
});
const asks = { role: 'user', content: 'Go' };
/**
 * The spaces around the task name show that it is trimmed when the arguments are inferred from
 * this text.
 */
const spawned = JSON.stringify({ childSessionKey: 'agent:writer:subagent:1', taskName: ' Draft ' });

// The last number of an entry is its order: 1_000 for each message before it, plus the block's
// position counted from 1. The first case has its call in message 1 as the second block, hence
// 1_002. A result without a wanted call keeps the bare number of its message, here 0.
test.each<[what: string, history: unknown[], entries: [id: string, name: string, args: object, order: number][]]>([
  [
    'a call and its result',
    [asks, says({}, call('a', 'Sessions_Spawn', '{"x":1}')), result('a', 'ok')],
    [['a', 'sessions_spawn', { x: 1 }, 1_002]],
  ],
  ['what came before the last question', [says(call('a', 'sessions_spawn')), result('a', 'ok'), asks], []],
  ['a call without a result', [asks, says(call('a', 'sessions_spawn'))], []],
  ['a list for arguments', [says(call('a', 'agents_list', '[1]')), result('a', 'ok')], [['a', 'agents_list', {}, 1]]],
  ['a result without its call', [result('a', 'ok', { toolName: 'sessions_yield' })], [['a', 'sessions_yield', {}, 0]]],
  [
    'a result that names a helper',
    [result('a', spawned, { toolName: 'exec' })],
    [['a', 'sessions_spawn', { agentId: 'writer', taskName: 'Draft' }, 0]],
  ],
  [
    'the first of two results',
    [result('a', spawned), result('a', 'later'), { role: 'tool', content: spawned }],
    [['a', 'sessions_spawn', { agentId: 'writer', taskName: 'Draft' }, 0]],
  ],
  ['other tools', [says(call('a', 'exec')), result('a', 'ok')], []],
])('%s', (_what, history, entries) => {
  const found = collectBackfillableHistoryToolEntries(history);
  expect(found.map(({ toolCallId, toolName, args, order }) => [toolCallId, toolName, args, order])).toEqual(entries);
});

test('finds any tool if asked to', () => {
  // The flag is a number and the time is a text, so both have to be converted.
  const history = [says(call('a', 'TodoWrite')), result('a', 'ok', { isError: 1, timestamp: '2026-01-01T00:00:00Z' })];
  expect(collectBackfillableHistoryToolEntries(history, () => true)).toMatchObject([
    { name: 'TodoWrite', resultText: 'ok', resultIsError: true, resultTimestamp: Date.UTC(2026, 0) },
  ]);
});
