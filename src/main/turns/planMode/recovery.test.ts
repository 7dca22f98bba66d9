import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const PLAN = '- One step of many, with all that it needs.\n'.repeat(8).trim();

let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;

beforeEach(() => {
  for (const method of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  gateway = new ScriptedGateway();
  bench = benchWithGateway(gateway);
  session = bench.createSession('/tmp');
  bench.adapter.startSession(session, 'Plan it', { systemPrompt: '# Plan Mode' }).catch(() => {});
});
afterEach(() => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
});

const sent = (number: number) => until(() => gateway.asked('chat.send')[number - 1]?.params, `request ${number}`);
type Request = Record<string, any>;
const agent = ({ sessionKey, idempotencyKey: runId }: Request, stream: string, data: object) =>
  gateway.raise('agent', { runId, sessionKey, stream, data });
const chat = ({ sessionKey, idempotencyKey: runId }: Request, state: string, content = '') =>
  gateway.raise('chat', { runId, sessionKey, state, message: { role: 'assistant', content } });
const answer = (request: Request, text: string) => {
  agent(request, 'assistant', { text, call: 1 });
  chat(request, 'final', text);
  agent(request, 'lifecycle', { phase: 'end' });
};
const ended = () => until(() => !bench.adapter.isSessionActive(session), 'the end of the turn');

test('a preface gives way to the whole plan, in its own row', async () => {
  answer(await sent(1), 'Here is what I think.');
  const again = await sent(2);
  expect(again).toMatchObject({ readOnly: true, cwd: '/tmp', message: expect.stringMatching(/^\[Plan Mode recovery/) });
  expect(bench.rows(session)[1]).toBe('assistant: Here is what I think. …');
  answer(again, PLAN);
  await ended();
  expect(bench.rows(session)).toEqual(['user: Plan it', `assistant: <proposed_plan>\n${PLAN}\n</proposed_plan>`]);
});

test('a second preface is left as it is', async () => {
  answer(await sent(1), 'First.');
  answer(await sent(2), 'Second.');
  await ended();
  expect(bench.rows(session)).toEqual(['user: Plan it', 'assistant: Second.']);
});

test('an answer counts if the plan cannot be asked for', async () => {
  const first = await sent(1);
  gateway.answers['chat.send'] = new Error('no room');
  answer(first, 'First.');
  await ended();
  expect([bench.status(session), bench.rows(session)[1]]).toEqual(['completed', 'assistant: First.']);
});

test('a runtime that lets the agent write is stopped, and asked for the plan alone', async () => {
  const first = await sent(1);
  const write = { name: 'write', toolCallId: 'w', args: { path: 'a' } };
  agent(first, 'tool', { ...write, phase: 'start' });
  agent(first, 'tool', { ...write, phase: 'result', result: 'done' });
  expect(gateway.asked('chat.abort')).toHaveLength(1);
  chat(first, 'aborted');
  agent(first, 'lifecycle', { phase: 'end' });
  const again = await sent(2);
  expect(again).toMatchObject({ readOnly: true, message: expect.stringMatching(/^\[Plan Mode safety/) });
  answer(again, PLAN);
  await ended();
  expect(bench.rows(session).map(row => row.slice(0, 26))).toEqual(['user: Plan it', 'assistant: <proposed_plan>']);
});

test('a stop ends it all', async () => {
  answer(await sent(1), 'First.');
  bench.adapter.stopSession(session);
  await new Promise(resolve => setTimeout(resolve, 600));
  expect(gateway.asked('chat.send')).toHaveLength(1);
  expect(bench.status(session)).toBe('idle');
});

test('the first preface stays if the agent has nothing to add', async () => {
  answer(await sent(1), 'First.');
  chat(await sent(2), 'final');
  await ended();
  expect(bench.rows(session)).toEqual(['user: Plan it', 'assistant: First.']);
});

test('a runtime that may shorten answers is asked for the whole one before the turn ends', async () => {
  gateway.caps = [];
  agent(await sent(1), 'assistant', { text: 'First.' });
  chat(await sent(1), 'final', 'First.');
  const again = await sent(2);
  gateway.answers['chat.history'] = {
    messages: [
      { role: 'user', content: again.message, timestamp: Date.now() },
      { role: 'assistant', content: PLAN },
    ],
  };
  agent(again, 'assistant', { text: 'Second.' });
  chat(again, 'final', 'Second.');
  agent(again, 'lifecycle', { phase: 'end' });
  await ended();
  expect(bench.rows(session).slice(1)).toEqual([expect.stringContaining(PLAN)]);
});
