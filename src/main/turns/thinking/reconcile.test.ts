/*
 * Checks which keys the thoughts of a history get, and how reconciling brings stored rows in line
 * with that history. The second test fills a store and the turn's maps by hand, with one thought
 * left half written. It then passes the same history three times, and each pass relies on the rows
 * and keys that the one before left behind.
 */
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway } from '@support/turns';
import { describe, expect, test } from 'vitest';
import { ActiveTurn } from '../run/activeTurn';
import type { Turns } from '../turns';
import { extractCurrentTurnThinkingBlocks } from './blocks';
import { reconcileThinking } from './reconcile';

const thinks = (thinking: string) => ({ type: 'thinking', thinking });
const calls = (id: string) => ({ type: 'toolCall', id });
const says = (...content: object[]) => ({ role: 'assistant', content });
const asks = { role: 'user', content: 'Question' };

describe('the thoughts of a history', () => {
  const keys = (...messages: object[]) => extractCurrentTurnThinkingBlocks(messages).map(({ key }) => key);

  test('are named by the tool call that follows them, else by their text', () => {
    // The old thought stands before the user's question, so it belongs to an earlier turn and must
    // yield no key.
    const earlier = [says(thinks('old')), asks];
    expect(keys(...earlier, says(thinks('A'), calls('x'), thinks('B'), calls('y')))).toEqual([
      'tool:x:thinking:0',
      'tool:y:thinking:1',
    ]);
    // No tool call follows C inside its message, so the key comes from the text, and the repeated
    // text needs the suffix to stay unique.
    const [first, second] = keys(says(calls('x'), thinks('C')), says(thinks('C')));
    expect(first).toMatch(/^final:thinking:[0-9a-z]+$/);
    expect(second).toBe(`${first}:1`);
    expect(keys({ role: 'assistant', reasoning: 'whole', content: [calls('x'), calls('y')] })).toEqual([
      'tool:x:thinking:0',
    ]);
  });
});

test('corrects, adds and places thinking rows, and leaves right ones alone', () => {
  const bench = benchWithGateway(new ScriptedGateway());
  const sessionId = bench.createSession();
  const add = (type: 'user' | 'assistant' | 'tool_use', content: string, metadata?: CoworkMessageMetadata) =>
    bench.store.addMessage(sessionId, { type, content, metadata }).id;
  add('user', 'Question');
  add('assistant', 'Half', { isThinking: true, isStreaming: true });
  const x = add('tool_use', 'x');
  const y = add('tool_use', 'y');
  const turns = { store: bench.store, events: bench.adapter, link: {} } as unknown as Turns;
  const turn = new ActiveTurn(turns, { sessionId, sessionKey: 'k', turnToken: 1, model: '' });
  turn.toolUseMessageIdByToolCallId.set('x', x).set('y', y);
  // The partial row is found through this key, because its text does not equal the one in the
  // history.
  turn.thinking.messageIdByKey.set('tool:x:thinking:0', bench.messages(sessionId)[1]!.id);

  // The call z has no row in this turn, so its thought is left out of every pass.
  const history = [
    asks,
    says(thinks('Half a thought'), calls('x')),
    says(thinks('Another'), calls('y')),
    says(thinks('Unknown'), calls('z')),
    says(thinks('Last')),
  ];
  reconcileThinking(turns, turn, history, false);
  const rows = ['user: Question', 'thinking: Half a thought', 'tool_use: x', 'thinking: Another', 'tool_use: y'];
  expect(bench.rows(sessionId)).toEqual(rows);
  // The half thought was corrected in place, and the one before y was new.
  expect(bench.names()).toEqual(['messageUpdate', 'message']);

  reconcileThinking(turns, turn, history, false);
  expect(bench.names()).toHaveLength(2);
  // Last has neither a tool call nor an answer row to stand before, so it goes to the end.
  reconcileThinking(turns, turn, history, true);
  expect(bench.rows(sessionId)).toEqual([...rows, 'thinking: Last']);
});
