/*
 * Checks the percentage by a table, and the usage lookup against a scripted gateway. The lookup
 * runs through its states in one session: not connected, answered, timed out, and then held back
 * after the timeout. Each step builds on the one before, and the recorded requests show what was
 * really sent.
 */
import { buildManagedSessionKey } from '@shared/cowork/sessionKeys';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway } from '@support/turns';
import { expect, test } from 'vitest';
import { contextPercent } from './contextUsage';

// 1 of 400 is 0.25 and rounds to 0, while 2 of 400 is 0.5 and rounds up to 1.
test.each([
  [64_000, 128_000, 50],
  [150_000, 128_000, 100],
  [1, 400, 0],
  [2, 400, 1],
  [1, 0, undefined],
  [undefined, 400, undefined],
])('%j of %j tokens are %j percent', (used, window, percent) => {
  expect(contextPercent(used, window)).toBe(percent);
});

test("asks once for a session's own row, and gives none when nobody answers", async () => {
  const gateway = new ScriptedGateway();
  const bench = benchWithGateway(gateway);
  const { adapter } = bench;
  const session = bench.createSession();
  const key = buildManagedSessionKey(session);
  expect(await adapter.getContextUsage(session)).toBeNull();

  await adapter.ensureReady();
  const row = { totalTokens: 90, contextWindow: 100, latestCompactionCheckpoint: { checkpointId: 'c', createdAt: 7 } };
  // The first row has a longer key that also contains the searched one, and the second is no
  // record. Both must be passed over.
  gateway.answers['sessions.list'] = { sessions: [{ key: `${key}x`, totalTokens: 1 }, null, { key, ...row }] };
  const [usage, same] = await Promise.all([adapter.getContextUsage(session), adapter.getContextUsage(session)]);
  expect(usage).toEqual({
    sessionId: session,
    sessionKey: key,
    usedTokens: 90,
    contextTokens: 100,
    percent: 90,
    status: 'danger',
    latestCompactionCheckpointId: 'c',
    latestCompactionCreatedAt: 7,
    updatedAt: expect.any(Number),
  });
  // The second call came while the first was open, so both get the very same object from one
  // request.
  expect(same).toBe(usage);
  expect(gateway.asked('sessions.list')).toMatchObject([{ params: { search: key, limit: 5 } }]);

  gateway.answers['sessions.list'] = new Error('gateway request timeout for sessions.list');
  expect(await adapter.getContextUsage(session)).toBeNull();
  // A gateway that is slow to answer is not asked for what can be done without.
  expect(await adapter.getContextUsage(session)).toBeNull();
  // One request was answered and one timed out. The third lookup gave null without sending
  // anything.
  expect(gateway.asked('sessions.list')).toHaveLength(2);
  adapter.disconnectGatewayClient();
});
