/*
 * Drives approvals from end to end: `ask` raises a request at a scripted gateway, the adapter
 * either answers it by itself or turns it into a question collected in `asked`, and
 * `gateway.asked` shows what was sent back. Questions can be checked right after `ask`, while a
 * continued conversation needs a wait. The table at the end calls `resolveApprovalDecision`
 * directly.
 */
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { buildManagedSessionKey } from '@shared/cowork/sessionKeys';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { resolveApprovalDecision } from './requests';

let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;
let asked: CoworkPermissionRequest[];

beforeEach(async () => {
  gateway = new ScriptedGateway();
  bench = benchWithGateway(gateway);
  session = bench.createSession();
  asked = [];
  bench.adapter.on('permissionRequest', (_session, request) => asked.push(request));
  await bench.adapter.ensureReady();
});

afterEach(() => {
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
});

const ask = (kind: 'exec' | 'plugin', id: string, request: object) =>
  gateway.raise(`${kind}.approval.requested`, {
    id,
    request: { sessionKey: buildManagedSessionKey(session), ...request },
  });

test('allows what does not delete, and shows the rest with its danger', async () => {
  ask('exec', 'a', { command: 'ls' });
  // The padded id is raised twice and must give a single question with the id `b`, since a request
  // that is still pending is ignored.
  for (const _ of ['asked', 'repeated']) ask('exec', ' b ', { command: 'rm -rf build', cwd: '/w' });
  ask('exec', 'c', { command: 'rm x', sessionKey: 'agent:main:nobody:1' });
  gateway.raise('exec.approval.requested', { id: '', request: {} });
  expect(gateway.asked('exec.approval.resolve')).toMatchObject([{ params: { id: 'a', decision: 'allow-always' } }]);
  expect(asked).toMatchObject([
    {
      requestId: 'b',
      toolName: 'Bash',
      toolInput: { dangerLevel: 'destructive', dangerReason: 'recursive-delete', cwd: '/w', host: null },
    },
  ]);
});

test.each([
  ['goes on by itself', true, 0],
  ['has ended with its question, and is taken up again', undefined, 1],
])('a run that %s', async (_, blocking, turns) => {
  ask('exec', 'a', { command: 'rm x', blocking });
  bench.adapter.respondToPermission('a', { behavior: 'allow' });
  // Comes too late: the first answer has already taken the question out of `pending`, so only one
  // decision is sent.
  bench.adapter.respondToPermission('a', { behavior: 'deny' });
  await until(() => gateway.asked('exec.approval.resolve')[0], 'the answer');
  expect(gateway.asked('exec.approval.resolve')).toMatchObject([{ params: { id: 'a', decision: 'allow-once' } }]);
  // The case that expects no message proves something only if one had time to be sent. A short
  // wait is enough, because an idle session is continued at the first check, before any sleep.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(gateway.asked('chat.send')).toHaveLength(turns);
});

test('closes a question that was answered elsewhere, once, and asks nothing for a stopped session', () => {
  // `x` is no known decision and `deny` stands twice, so a single `deny` remains.
  ask('plugin', 'a', { pluginId: 'mail', allowedDecisions: ['deny', 'x', 'deny'] });
  expect(asked[0]).toMatchObject({ toolName: 'mail', toolInput: { allowedDecisions: ['deny'], title: null } });
  gateway.raise('plugin.approval.resolved', { id: 'a' });
  gateway.raise('plugin.approval.resolved', { id: 'a' });
  expect(bench.names().filter(name => name === 'permissionResolved')).toHaveLength(1);

  bench.adapter.stopSession(session);
  // After the stop `sessionOf` returns null, so the count stays at the one question from before.
  ask('exec', 'b', { command: 'rm x' });
  expect(asked).toHaveLength(1);
});

test('takes back what the ended run has asked, but not the question of a scheduled run beside it', async () => {
  const turn = bench.adapter.startSession(session, 'Clean up');
  const { params } = await until(() => gateway.asked('chat.send')[0], 'the request');
  // Ties the scheduled job's session to this one, so that the question of its run arrives here
  // beside that of the turn.
  bench.store.updateSession(session, { claudeSessionId: 'agent:main:cron:tea' });
  ask('exec', 'own', { command: 'rm x', blocking: true });
  ask('exec', 'scheduled', { command: 'rm y', blocking: true, sessionKey: 'agent:main:cron:tea:run:1' });
  expect(asked).toHaveLength(2);
  // Ends the turn's run. Withdrawing everything that belongs to the session would also take the
  // question of the job, whose run has not ended.
  gateway.raise('chat', { runId: params.idempotencyKey, sessionKey: params.sessionKey, state: 'final', message: {} });
  await turn;
  const withdrawn = bench.heard.filter(([name]) => name === 'permissionResolved');
  expect(withdrawn.map(([, , requestId]) => requestId)).toEqual(['own']);
});

// `allow` becomes permanent if the approval asks for that and the list does not exclude it, or if
// the list offers no other way to allow. Where the list has only `deny`, even `allow` turns into
// `deny`.
test.each([
  [{}, 'allow', 'allow-once'],
  [{}, 'deny', 'deny'],
  [{ allowAlways: true }, 'allow', 'allow-always'],
  [{ allowAlways: true, allowedDecisions: ['allow-once'] }, 'allow', 'allow-once'],
  [{ allowedDecisions: ['allow-always'] }, 'allow', 'allow-always'],
  [{ allowedDecisions: ['deny'] }, 'allow', 'deny'],
] as const)('%j, answered "%s", is "%s"', (approval, behavior, decision) => {
  expect(resolveApprovalDecision(approval as any, { behavior })).toBe(decision);
});
