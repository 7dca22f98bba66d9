/*
 * Checks how announce targets are rewritten, both when a task is saved and when stored tasks are
 * repaired. The fake gateway manager and runtime link read the variables mappings, sessions and
 * isRunning at the time of each call, so a test sets these first and then runs the real
 * normalization. Nothing here needs a running gateway or a stored database.
 */
import type { IMGatewayManager, IMSessionMapping } from '@main/im/types';
import type { GatewayClientLike } from '@shared/runtime';
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { type AnnounceDeps, type AnnounceInput, applyAnnounceDeliveryNormalization } from './normalization';
import { migrateScheduledTaskAnnounceJobs } from './repair';

let mappings: Partial<IMSessionMapping>[];
let sessions: object[];
let isRunning: boolean;
const request = vi.fn(async () => ({ sessions }));
const prime = vi.fn(async () => {});

const deps: AnnounceDeps = {
  getIMGatewayManager: () =>
    ({
      getIMStore: () => ({
        listSessionMappings: () => mappings,
        getSessionMapping: (id: string) => mappings.find(it => it.imConversationId === id) ?? null,
        getIMSettings: () => ({}),
      }),
      primeConversationReplyRoute: prime,
    }) as unknown as IMGatewayManager,
  // While isRunning is false there is no client and the phase is not the running one, so
  // normalization gives up on the gateway before it tries to connect.
  getOpenClawRuntimeAdapter: () => ({
    getGatewayClient: () => (isRunning ? ({ request } as unknown as GatewayClientLike) : null),
    getEngineStatusSnapshot: () => ({ phase: 'starting' }),
    connectGatewayIfNeeded: () => Promise.reject(new Error('must not be started')),
  }),
};

beforeEach(() => {
  for (const method of ['log', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  // The mocks are shared by all tests, so their recorded calls must be cleared for the call checks
  // below to count one test only. Their implementations stay.
  vi.clearAllMocks();
  mappings = [];
  sessions = [];
  isRunning = false;
});

const announced = (channel: string, to: string): AnnounceInput => ({
  sessionTarget: 'isolated',
  payload: { kind: 'agentTurn', message: 'Tea' },
  delivery: { mode: 'announce', channel, to },
});

// The rows cover the different ways to an id. A kind such as 'direct' or 'group' leaves the part
// after it. 'CidABC' is kept although a mapping has it in lower case, because DingTalk ids without
// a colon are returned early. 'Known' takes its spelling from a mapping, 'a:b:Other' matches none
// and is cut after its last colon, and an unknown channel changes nothing.
test.each([
  ['feishu', 'bot1:direct:ou_1', 'ou_1'],
  ['feishu', 'group:oc_1', 'oc_1'],
  ['dingtalk-connector', 'CidABC', 'CidABC'],
  ['telegram', 'Known', 'known'],
  ['telegram', 'a:b:Other', 'Other'],
  ['nonsense', 'group:oc_1', 'group:oc_1'],
])('while the runtime is stopped, a task for %s goes from %s to %s', async (channel, from, to) => {
  mappings = [{ imConversationId: 'direct:known' }, { imConversationId: 'group:cidabc' }];
  const input = announced(channel, from);
  await applyAnnounceDeliveryNormalization(input, deps);
  expect(input.delivery).toEqual({ mode: 'announce', channel, to });
});

test('a reminder for a conversation becomes a task of the agent that answers there', async () => {
  mappings = [{ imConversationId: 'group:oc_1', agentId: 'ops' }];
  const input: AnnounceInput = {
    ...announced('feishu', 'group:oc_1'),
    sessionTarget: 'main',
    payload: { kind: 'systemEvent', text: 'Tea' },
    agentId: 'main',
  };
  // The agent 'main' counts as no choice and gives way to 'ops' from the mapping, while 'sales' is
  // a choice and must stay.
  const chosen: AnnounceInput = { ...announced('feishu', 'group:oc_1'), agentId: 'sales' };
  await applyAnnounceDeliveryNormalization(input, deps);
  await applyAnnounceDeliveryNormalization(chosen, deps);
  expect(input).toMatchObject({ ...announced('feishu', 'oc_1'), agentId: 'ops' });
  expect(chosen.agentId).toBe('sales');
});

test('the runtime knows the exact letters of a target and its bot', async () => {
  isRunning = true;
  mappings = [{ imConversationId: 'group:cid', coworkSessionId: 's1' }];
  // The two sessions spell the same group differently. Only the origin has the exact letters that
  // must end up in the delivery.
  sessions = [
    { lastChannel: 'dingtalk', lastTo: 'cid', lastAccountId: 'a', updatedAt: 1 },
    { origin: { chatType: 'group', provider: 'dingtalk', accountId: 'a', to: 'CiD' } },
  ];
  const input = announced('dingtalk-connector', 'group:cid');
  await applyAnnounceDeliveryNormalization(input, deps);
  expect(input.delivery).toMatchObject({ to: 'CiD', accountId: 'a' });
  // The reply route is looked up by the target as it was sent, not by the corrected 'CiD', since
  // mappings are stored under our conversation id.
  expect(prime).toHaveBeenCalledWith('dingtalk', 'group:cid', 's1');
  // A failing request is caught and logged, so the second run must leave the values of the first
  // in place.
  request.mockRejectedValueOnce(new Error('offline'));
  await applyAnnounceDeliveryNormalization(input, deps);
  expect(input.delivery).toMatchObject({ to: 'CiD', accountId: 'a' });
});

test('stored tasks are repaired once, and keep the letters and the bot that they have', async () => {
  isRunning = true;
  mappings = [{ imConversationId: 'direct:wxid' }];
  sessions = [{ origin: { chatType: 'group', provider: 'wecom', accountId: 'a', to: 'CiD' } }];
  const tasks = [
    { id: 'group', agentId: null, ...announced('wecom', 'group:cid') },
    { id: 'exact', agentId: null, ...announced('openclaw-weixin', 'wxID') },
    { id: 'silent', agentId: null, ...announced('', ''), delivery: { mode: 'none' } },
  ] as ScheduledTask[];
  const service = {
    listJobs: async () => tasks,
    // The patch is written into the same task objects, so the second repair sees what the first
    // one stored.
    updateJob: async (id: string, patch: object) => Object.assign(tasks.find(task => task.id === id)!, patch),
  };
  const repair = () => migrateScheduledTaskAnnounceJobs({ ...deps, getCronJobService: () => service });
  expect(await repair()).toEqual({ checked: 3, updated: 1 });
  // There is no accountId although the session names bot 'a', because a repair restores only the
  // letters.
  expect(tasks[0]!.delivery).toEqual({ mode: 'announce', channel: 'wecom', to: 'CiD' });
  expect(tasks[1]!.delivery.to).toBe('wxID');
  expect(await repair()).toEqual({ checked: 3, updated: 0 });
  // The second repair finds 'CiD', which is not all lower case, and needs no request. The other
  // two tasks never need one.
  expect(request).toHaveBeenCalledOnce();
});
