/*
 * Plays long conversations through a started runtime with a scripted model, and checks the rows,
 * goals and requests that come out. Each test calls `start` first, which fills the shared
 * `runtime` and `bench`, and `afterEach` takes them down again. The script hands out one reply per
 * model request, so the order and number of requests matter.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { CoworkBtwEntry } from '@shared/cowork/records';
import { commandUntilDone } from '@support/commandUntilDone';
import { startRuntime, type TestRuntime } from '@support/runtime';
import type { ScriptedRequest, Turn } from '@support/scriptedModel';
import { untilDone } from '@support/scriptedModel/untilDone';
import { benchWith, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
let bench: TurnBench;

async function start(turns: Turn[], options?: Parameters<typeof startRuntime>[1]): Promise<string> {
  runtime = await startRuntime(turns, options);
  bench = benchWith(runtime);
  return bench.createSession(runtime.folder);
}
afterEach(async () => {
  // The adapter lets go first, while the runtime it talks to is still there.
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  await runtime.stop();
});

/**
 * Holds the whole conversation that a request carries, so a test can search earlier messages as
 * well as the last one.
 */
const said = ({ body }: ScriptedRequest) => JSON.stringify(body.messages);
const asideOr =
  (next: Turn): Turn =>
  request =>
    said(request).includes('A question aside') ? 'Red.' : next;

test('a question aside is answered while the turn goes on, and another one is stopped', async () => {
  const session = await start([]);
  // The script starts empty, because the command needs the home folder of a runtime that is
  // already running.
  const asked = commandUntilDone(runtime.home);
  runtime.model.play(
    [{ text: 'I paint it red.' }, { tool: 'exec', input: { command: asked.command } }],
    asideOr('Done.'),
    [{ text: 'Hm' }, untilDone()],
    asideOr('Done.'),
  );
  const results: CoworkBtwEntry[] = [];
  bench.adapter.on('btwResult', (_id, result) => results.push(result));
  const turn = bench.adapter.startSession(session, 'Paint it');
  // Once the tool row is there, the command holds the turn open until `asked.done()`, so both
  // questions fall into a running turn.
  await bench.row(session, ({ type }) => type === 'tool_use');
  expect(await bench.adapter.submitBtw(session, 'Which colour?', 'one')).toMatchObject({ success: true });
  await until(() => results[0], 'the answer');
  await bench.adapter.submitBtw(session, 'And why?', 'two');
  // The turn's first request, the first question and the second one make three. Waiting for the
  // third ensures that the abort meets an answer in progress.
  await runtime.model.requested(3);
  expect(await bench.adapter.abortBtw(session, 'two')).toMatchObject({ success: true, aborted: true });
  asked.done();
  await turn;
  expect(results.map(({ status, answer }) => [status, answer])).toEqual([
    ['answered', 'Red.'],
    ['stopped', undefined],
  ]);
  // The questions and their answers leave no rows in the conversation itself.
  expect(bench.rows(session).filter(row => !row.startsWith('tool'))).toEqual([
    'user: Paint it',
    'assistant: I paint it red.',
    'assistant: Done.',
  ]);
});

test('a planning agent comes to its plan, and changes nothing on the way', async () => {
  const write = { tool: 'write', input: { path: 'a.txt', content: 'x' } };
  const plan = '- One step of many, with all that it needs.\n'.repeat(8).trim();
  // The planning turn uses up the first four replies, and 'Done.' is left for the message after
  // it.
  const session = await start([[write], 'Let me think about it.', [write], plan, 'Done.']);
  await bench.adapter.startSession(session, 'Plan it', { systemPrompt: '# Plan Mode' });
  // The model sends the plan bare, and the row has it inside the tags. Neither the attempts to
  // write nor the text between them leave a row.
  expect(bench.rows(session)).toEqual(['user: Plan it', `assistant: <proposed_plan>\n${plan}\n</proposed_plan>`]);
  expect(existsSync(join(runtime.folder, 'a.txt'))).toBe(false);
  await bench.adapter.continueSession(session, 'Thanks');
  expect(bench.rows(session).at(-1)).toBe('assistant: Done.');
});

test('a goal is pursued until the agent calls it complete, and a paused one is left alone', async () => {
  const done = { tool: 'goal', input: { action: 'complete', note: 'Counted.' } };
  // 'One.' and 'Two.' end without the goal tool, so the agent is asked to go on each time. The
  // call with `complete` ends the pursuit, and 'All counted.' is the fourth reply.
  const session = await start(['One.', 'Two.', [done], 'All counted.']);
  await bench.adapter.runGoalCommand(session, '/goal Count to two');
  await until(() => bench.status(session) === 'completed', 'the end of the turn');
  await bench.adapter.getContextUsage(session);
  expect(bench.store.getSession(session, 0)?.goal).toMatchObject({ status: 'complete', lastStatusNote: 'Counted.' });
  expect(bench.rows(session)[0]).toBe('user: Count to two');

  runtime.model.play([{ text: 'One' }, { pause: 20_000 }], 'Hello.');
  await bench.adapter.runGoalCommand(session, '/goal Count again');
  // Waits for the partial text, so that the stop comes during the 20-second pause and not before
  // the answer has begun.
  await bench.row(session, ({ content }) => content === 'One');
  bench.adapter.stopSession(session);
  await bench.adapter.runGoalCommand(session, '/goal pause');
  await bench.adapter.continueSession(session, 'Hello?');
  expect(bench.rows(session).at(-1)).toBe('assistant: Hello.');
  // Four requests for the first goal, one for the stopped answer and one for 'Hello?' make six. A
  // seventh would mean that the paused goal was taken up again.
  expect(runtime.model.requests).toHaveLength(6);
});

test('a shortened conversation still knows an early detail, and a fork of it the beginning', async () => {
  const isSummary = (request: ScriptedRequest) => said(request).includes('Write the hand-over');
  // The third reply is a function, because it has to tell the request for a summary from an
  // ordinary one. An 'x' in the summary's place would fail the check of the fork below.
  const session = await start(['Noted.', 'Good.', request => (isSummary(request) ? 'Task: a garden.' : 'x'), 'Yes.'], {
    model: { contextWindow: 16_000 },
  });
  await bench.adapter.startSession(session, 'The gate code of the garden is plum-77.');
  // The filler alone has 13,500 characters, which gives the small context window something to
  // shorten.
  await bench.adapter.continueSession(session, `Read this: ${'and more '.repeat(1_500)}`);
  expect(await bench.adapter.compactContext(session)).toMatchObject({ compacted: true });
  await bench.adapter.continueSession(session, 'What was the gate code of the garden?');
  const last = said(runtime.model.requests.at(-1)!);
  expect(last).toContain('retrieved evidence after context compaction');
  // The summary says only 'Task: a garden.', so the code must have reached this request by another
  // way.
  expect(last).toContain('plum-77');
  expect(await bench.adapter.getForkCompactionSummary(session)).toMatchObject({ summary: 'Task: a garden.' });
  expect(await bench.adapter.getForkCompactionSummary(session, 1)).toBeNull();
});
