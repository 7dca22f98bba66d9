import type { CoworkGoal } from '@shared/cowork/records';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { formatGoalResumeContinuationPrompt, parseOpenClawGoalCommand } from './command';

test.each([
  ['/goal', { action: 'status', text: '' }],
  [' /GOAL  Pause ', { action: 'pause', text: '' }],
  ['/goal set   a    b', { action: 'set', text: 'a b' }],
  ['/goal Fix   the  bug', { action: 'start', text: 'Fix   the  bug' }],
  ['/goals on', undefined],
  ['my /goal', undefined],
  ['', undefined],
])('%j is %j', (text, command) => {
  expect(parseOpenClawGoalCommand(text)).toEqual(command);
});

test.each([
  [' ', 'Continue pursuing the current goal.'],
  ['with care', 'Continue pursuing the current goal. Note: with care'],
  ['/stop "now"', expect.stringMatching(/ "\/stop \\"now\\""$/)],
])('a note %j', (note, prompt) => {
  expect(formatGoalResumeContinuationPrompt(note)).toEqual(prompt);
});

describe('a goal', () => {
  let gateway: ScriptedGateway;
  let bench: TurnBench;
  let session: string;
  let goals: (string | undefined)[];
  const goal = (objective: string, status = 'active') =>
    ({ id: 'g', objective, status, createdAt: 1, updatedAt: 2 }) as CoworkGoal;
  const run = (command: string) => bench.adapter.runGoalCommand(session, command, 'Be kind.');
  const sent = (number: number) => until(() => gateway.asked('chat.send')[number - 1]?.params, `request ${number}`);
  const end = ({ sessionKey, idempotencyKey: runId }: Record<string, any>, state = 'final') =>
    gateway.raise('chat', { runId, sessionKey, state, message: { role: 'assistant', content: 'Fine.' } });

  beforeEach(() => {
    for (const method of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
    gateway = new ScriptedGateway();
    gateway.answers['sessions.goal'] = ({ action, text }: any) => ({
      goal: action === 'clear' ? undefined : goal(text || 'Tidy up', action === 'pause' ? 'paused' : 'active'),
    });
    bench = benchWithGateway(gateway);
    session = bench.createSession();
    goals = [];
    bench.adapter.on('goalUpdate', (_id, changed) => goals.push(changed?.status));
  });
  afterEach(() => {
    bench.adapter.stopAllSessions();
    bench.adapter.disconnectGatewayClient();
  });

  test('that is set stands in the conversation and is pursued at once', async () => {
    expect(await run('/goal create Write the report')).toMatchObject({ objective: 'Write the report' });
    const request = await sent(1);
    expect(request.message).toContain('Goal: Write the report');
    expect(request.message).toContain('Be kind.');
    end(request);
    expect(bench.messages(session)[0]).toMatchObject({
      type: 'user',
      content: 'Write the report',
      metadata: { goalSetting: { action: 'create', objective: 'Write the report' } },
    });
    expect(bench.rows(session)).toEqual(['user: Write the report', 'assistant: Fine.']);
    expect(bench.store.getSession(session, 0)?.goal).toMatchObject({ status: 'active' });
    // The same goal is told once.
    await run('/goal status');
    await run('/goal clear');
    expect(goals).toEqual(['active', 'active', undefined]);
  });

  test('that is set in mid-turn waits for its end, and only the last one counts', async () => {
    void bench.adapter.startSession(session, 'Hello').catch(() => {});
    const first = await sent(1);
    await run('/goal One');
    await run('/goal Two');
    expect(gateway.asked('chat.send')).toHaveLength(1);
    end(first);
    expect((await sent(2)).message).toContain('Goal: Two');
  });

  test.each(['aborted', 'error'])('is not pursued after a turn that ended as %s', async state => {
    void bench.adapter.startSession(session, 'Hello').catch(() => {});
    const first = await sent(1);
    await run('/goal One');
    end(first, state);
    await new Promise(resolve => setTimeout(resolve, 20));
    expect(gateway.asked('chat.send')).toHaveLength(1);
  });

  test('in an ordinary prompt is set before the prompt goes out', async () => {
    void bench.adapter.startSession(session, '/goal Count the words').catch(() => {});
    expect((await sent(1)).message).toContain('[Current user request]\nThe user has set a goal');
    expect(gateway.asked('sessions.goal')[0]?.params).toMatchObject({ action: 'start', text: 'Count the words' });
    expect(bench.messages(session)[0]?.metadata?.goalSetting).toEqual({
      action: 'start',
      objective: 'Count the words',
    });
  });

  test('follows the runtime, which may complete it', async () => {
    await run('/goal pause');
    const key = `agent:main:crubelai:${session}`;
    gateway.answers['sessions.list'] = { sessions: [{ key, goal: goal('Tidy up', 'complete') }] };
    await bench.adapter.getContextUsage(session);
    gateway.answers['sessions.list'] = { sessions: [{ key }] };
    await bench.adapter.getContextUsage(session);
    expect(goals).toEqual(['paused', 'complete']);
    expect(gateway.asked('chat.send')).toEqual([]);
  });

  test('needs a command and a session', async () => {
    await expect(run('/goals')).rejects.toThrow('Invalid goal command.');
    await expect(bench.adapter.runGoalCommand('gone', '/goal')).rejects.toThrow('Session gone not found');
  });
});
