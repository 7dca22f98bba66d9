import { helperScript, isHelper, spawn } from '@support/helperScript';
import { startRuntime, type TestRuntime } from '@support/runtime';
import type { ScriptedRequest, Turn } from '@support/scriptedModel';
import { benchWith, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, expect, test } from 'vitest';

let runtime: TestRuntime;
let bench: TurnBench;

const list = [
  { id: 'main', subagents: { allowAgents: ['main', 'critic'], requireAgentId: true } },
  { id: 'critic', name: 'Critic' },
];

async function start(agent: Turn[], helper: (task: string, request: ScriptedRequest) => Turn): Promise<string> {
  runtime = await startRuntime(helperScript(agent, helper), { config: { agents: { list } } });
  bench = benchWith(runtime);
  bench.store.createAgent({ id: 'critic', name: 'Critic' });
  return bench.createSession(runtime.folder);
}

afterEach(async () => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
  await runtime.stop();
});

const runsOf = (session: string) => bench.adapter.listSubagentRuns(session);
const historyOf = async (session: string, run: string) =>
  (await bench.adapter.getSubTaskHistory(session, run)).map(({ id, type, content }) => ({ id, type, content }));

test('helpers are followed from their call to their end, and each can be read', async () => {
  let finish = () => {};
  const finished = new Promise<void>(resolve => {
    finish = resolve;
  });
  const own = { agentId: 'main' };
  const session = await start([[spawn('Folder A', own), spawn('Folder B', own)], 'I wait.', 'Compared.'], task =>
    task === 'Folder A' ? [{ text: 'A is' }, { pause: finished }, { text: ' fine.' }] : { status: 401, message: 'no' },
  );
  const turn = bench.adapter.startSession(session, 'compare');
  await until(() => runsOf(session).some(({ status }) => status === 'error'), 'the failed helper');
  const [a, b] = runsOf(session);
  expect(a).toMatchObject({ label: 'Folder A', task: 'Folder A', status: 'running', endedAt: null });
  expect(b).toMatchObject({ label: 'Folder B', status: 'error', endedAt: expect.any(Number) });
  const early = await historyOf(session, a!.id);
  expect(early).toMatchObject([{ type: 'user', content: 'Folder A' }]);
  finish();
  await turn;

  expect(runsOf(session).map(({ status }) => status)).toEqual(['done', 'error']);
  expect(bench.rows(session).at(-1)).toBe('assistant: Compared.');
  const late = await historyOf(session, a!.id);
  expect(late).toEqual([early[0], { id: expect.any(String), type: 'assistant', content: 'A is fine.' }]);
  // Once over, it is there without the runtime, too.
  bench.adapter.disconnectGatewayClient();
  expect(await historyOf(session, a!.id)).toEqual(late);
  expect(bench.store.countSessions()).toBe(1);

  expect(await bench.adapter.deleteSubagentSession('another', a!.id)).toBe(false);
  expect(await bench.adapter.deleteSubagentSession(session, a!.id)).toBe(true);
  expect(runsOf(session)).toHaveLength(1);
  expect(bench.adapter.listSubagentRunsByAgent('main', 0, -5)).toMatchObject({ runs: [{ id: b!.id }], hasMore: false });
});

test('each task keeps its own helpers, though the model counts its calls from zero in each', async () => {
  const call = (label: string) => ({ ...spawn(label, { agentId: 'main' }), id: 'functions.sessions_spawn:0' });
  const first = await start([call('A'), 'I wait.', 'A!', call('B'), 'I wait.', 'B!'], task => `${task} is done.`);
  const second = bench.createSession(runtime.folder);
  await bench.adapter.startSession(first, 'do A');
  await bench.adapter.startSession(second, 'do B');
  for (const [session, label] of [
    [first, 'A'],
    [second, 'B'],
  ] as const) {
    const runs = runsOf(session);
    expect(runs).toMatchObject([{ label, status: 'done' }]);
    expect((await historyOf(session, runs[0]!.id)).at(-1)?.content).toBe(`${label} is done.`);
  }
});

test('a helper that is another agent has a task of its own, whole from its first word', async () => {
  let key = '';
  const session = await start(
    [
      spawn('Judge it.', { agentId: 'critic', label: 'Verdict' }),
      { tool: 'sessions_yield', input: {} },
      request => {
        key = /agent:critic:subagent:[\w-]+/.exec(JSON.stringify(request.body))![0];
        return { tool: 'sessions_resume', input: { sessionKey: key, message: 'Be kinder.' } };
      },
      'I wait.',
      'Judged.',
    ],
    task => (task === 'Judge it.' ? [{ thinking: 'Hm.' }, { text: 'Poor.' }] : 'Good enough.'),
  );
  await bench.adapter.startSession(session, 'have it judged');
  const [run] = runsOf(session);
  expect(run).toMatchObject({ agentId: 'critic', status: 'done' });
  const child = run!.childCoworkSessionId!;
  expect(bench.store.getSession(child, 0)).toMatchObject({ title: 'Verdict', agentId: 'critic', status: 'completed' });
  const rows = ['user: Judge it.', 'thinking: Hm.', 'assistant: Poor.', 'user: Be kinder.', 'assistant: Good enough.'];
  expect(bench.rows(child)).toEqual(rows);
  expect(bench.messages(child).find(({ content }) => content === 'Poor.')?.metadata?.usage).toBeDefined();

  // The session's rows are gone first, as they are when the user deletes it.
  bench.adapter.stopSession(child);
  bench.store.deleteSession(child);
  bench.adapter.onSessionDeleted(child);
  await until(
    async () => !(await runtime.request('sessions.list', { search: key })).sessions.length,
    'the end of the runtime’s session',
  );
  expect(runsOf(session)).toMatchObject([{ childCoworkSessionId: null }]);
});

test('one stop ends them all, and no status says otherwise', async () => {
  const session = await start(
    [[spawn('A', { agentId: 'main' }), spawn('B', { agentId: 'critic' })], { tool: 'sessions_yield', input: {} }],
    () => [{ text: 'Half' }, { pause: 60_000 }],
  );
  const turn = bench.adapter.startSession(session, 'go');
  await until(() => runtime.model.requests.length === 4, 'both helpers');
  const child = await until(() => runsOf(session)[1]?.childCoworkSessionId, 'the task of the critic');
  await until(() => bench.status(child) === 'running' && bench.rows(child).length > 1, 'the critic');
  bench.adapter.stopSession(session);
  await turn;
  await until(() => runsOf(session).every(({ status }) => status === 'error'), 'the end of both');
  await until(() => bench.status(child) === 'idle', 'the end of the critic’s task');
  expect(bench.rows(child)).toEqual(['user: B', 'assistant: Half']);
  await until(
    () => runtime.model.requests.filter(isHelper).every(({ abandoned }) => abandoned),
    'the end of all requests',
  );
});
