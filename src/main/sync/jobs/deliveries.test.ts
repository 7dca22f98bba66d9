import { expect, test, vi } from 'vitest';
import { extractCronDeliveredTarget, scheduleImConversationSyncAfterCronDelivery } from './deliveries';

const resolved = { channel: ' feishu ', to: 'oc_1' };
const delivered = { action: 'finished', delivered: true, delivery: { resolved } };

// An expected `{}` asks only that a target is found, and undefined that there is none. The text
// 'true' doesn't count as delivered. The job's own agent goes before the one in the session key.
test.each([
  ['a delivered run', delivered, { channel: 'feishu', to: 'oc_1' }],
  ['a delivery that says so itself', { action: 'finished', delivery: { delivered: true, resolved } }, {}],
  ['a run that begins', { ...delivered, action: 'started' }, undefined],
  ['an undelivered run', { ...delivered, delivered: 'true' }, undefined],
  ['no target', { ...delivered, delivery: { resolved: { channel: 'feishu' } } }, undefined],
  ['a job of an agent', { ...delivered, job: { agentId: 'ops' }, sessionKey: 'agent:a:cron:j' }, { agentId: 'ops' }],
  ['the key of a run', { ...delivered, sessionKey: 'agent:a:cron:j:run:1' }, { agentId: 'a' }],
])('%s names its target', (_what, payload, target) => {
  const found = extractCronDeliveredTarget(payload);
  if (target) expect(found).toMatchObject(target);
  else expect(found).toBeUndefined();
});

test('the conversation that got the result is synced and moves up', async () => {
  vi.useFakeTimers();
  const did: unknown[] = [];
  scheduleImConversationSyncAfterCronDelivery(
    {
      mirrors: { resolveOrCreateConversationForDeliveryMirror: () => ({ sessionId: 's', sessionKey: 'k' }) },
      syncSessionHistory: async (...args) => void did.push(args),
      store: { updateSession: (...args) => void did.push(args) },
      notifySessionsChanged: id => did.push(id),
    },
    delivered,
  );
  // Skips the delay and also waits for the async callback, whose later steps follow an await.
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  // The order matters: the history is synced first, then the session is touched, and the change is
  // announced last.
  expect(did).toEqual([['s', 'k'], ['s', {}, { touchUpdatedAt: true }], 's']);
});
