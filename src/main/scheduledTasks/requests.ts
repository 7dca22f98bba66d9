/*
 * Answers the requests about scheduled tasks that come over the bridge. Most handlers pass their
 * arguments to the job service and wrap the result in an object, while shownTask and shownRun
 * translate stored errors on the way back. The two lists that span all tasks first make sure of
 * the scheduler's client. Channels and conversations for the delivery come from the IM manager
 * instead, which may be absent.
 */
import type { MainBridge } from '@main/bridge';
import type { PlatformAgentBindings } from '@main/im/types';
import type { CoworkSession } from '@shared/cowork/records';
import { imConversationDisplayName, PlatformRegistry, parseImConversationId } from '@shared/im';
import { scheduledTasks } from '@shared/scheduledTasks/bridge';
import { ScheduleKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTask, ScheduledTaskConversationOption } from '@shared/scheduledTasks/records';
import type { CronJobService } from './cronJobService';
import { listScheduledTaskChannels } from './delivery/channels';
import { dedupeConversationMappings, filterConversationMappingsForSelectedAccount } from './delivery/conversations';
import { logChannelConversationList } from './delivery/logs';
import {
  type AnnounceDeps,
  applyAnnounceDeliveryNormalization,
  ensureScheduledTaskGatewayClient,
} from './delivery/normalization';
import { shownRun, shownState } from './reasons';
import { t } from './texts';

/** Titles that mirrored conversations get by themselves. */
const AUTO_CHANNEL_TITLE_RE = /^\[[^\]]*\]\s/;

/**
 * Services are given as functions and asked for at each request, so they need not exist yet when
 * the handlers are registered.
 */
export interface ScheduledTaskHandlerDeps extends AnnounceDeps {
  bridge: MainBridge;
  getCronJobService(): CronJobService;
  getCoworkSessionTitle(sessionId: string): string | undefined;
  fetchSessionByKey(key: string, options: { sessionId?: string }): Promise<CoworkSession | null>;
}

export function registerScheduledTaskHandlers(deps: ScheduledTaskHandlerDeps): void {
  // Here service is the getter itself, which is why each handler calls service() first.
  const { bridge, getCronJobService: service, getOpenClawRuntimeAdapter } = deps;
  const isReady = () => ensureScheduledTaskGatewayClient(getOpenClawRuntimeAdapter);

  bridge.handle(scheduledTasks.list, 'Failed to list tasks', async () => {
    // Answers with ready: false instead of an empty list, so the caller can tell a scheduler that
    // is not ready from one without tasks.
    if (!(await isReady())) return { ready: false };
    return { tasks: (await service().listJobs()).map(shownTask) };
  });
  bridge.handle(scheduledTasks.get, 'Failed to get the task', async id => {
    const task = await service().getJob(id);
    // An empty result is passed on as it is, because shownTask would read the state of a task that
    // is not there.
    return { task: task && shownTask(task) };
  });
  bridge.handle(scheduledTasks.create, 'Failed to create the task', async input => {
    // Has to finish before addJob. Its result is not used, so a change to the delivery reaches the
    // job only through input itself.
    await applyAnnounceDeliveryNormalization(input, deps);
    return { task: await service().addJob(input) };
  });
  bridge.handle(scheduledTasks.update, 'Failed to change the task', async (id, input) => {
    await applyAnnounceDeliveryNormalization(input, deps);
    return { task: shownTask(await service().updateJob(id, input)) };
  });
  bridge.handle(scheduledTasks.delete, 'Failed to delete the task', async id => {
    await service().removeJob(id);
    return {};
  });
  bridge.handle(scheduledTasks.toggle, 'Failed to change the task', async (id, enabled) => {
    const task = shownTask(await service().toggleJob(id, enabled));
    // A one-time task that is switched on and still has no next run will not run again: one set
    // for 09:00 and enabled at 10:00 gets the warning. In other cases isOver is false, and
    // spreading false adds no property.
    const isOver = enabled && task.schedule.kind === ScheduleKind.At && task.state.nextRunAtMs === null;
    return { task, ...(isOver && { warning: t('scheduledTaskMomentPassed') }) };
  });
  bridge.handle(scheduledTasks.runManually, 'Failed to run the task', async id => {
    await service().runJob(id);
    return {};
  });
  bridge.handle(scheduledTasks.stop, 'Failed to stop the task', async id => {
    await service().stopJob(id);
    return {};
  });

  bridge.handle(scheduledTasks.listRuns, 'Failed to list runs', async (id, limit, offset, filter) => ({
    runs: (await service().listRuns(id, limit, offset, filter)).map(shownRun),
  }));
  bridge.handle(scheduledTasks.countRuns, 'Failed to count runs', async id => ({
    count: await service().countRuns(id),
  }));
  bridge.handle(scheduledTasks.listAllRuns, 'Failed to list runs', async (limit, offset, filter) => {
    if (!(await isReady())) return { ready: false };
    return { runs: (await service().listAllRuns(limit, offset, filter)).map(shownRun) };
  });
  // Without a sessionKey the session is null, even if there is a sessionId, which is only passed
  // along with a key. A null id becomes undefined, because the option does not accept null.
  bridge.handle(
    scheduledTasks.resolveSession,
    'Failed to load the conversation',
    async ({ sessionId, sessionKey }) => ({
      session: sessionKey ? await deps.fetchSessionByKey(sessionKey, { sessionId: sessionId ?? undefined }) : null,
    }),
  );

  bridge.handle(scheduledTasks.listChannels, 'Failed to list channels', () => {
    const im = deps.getIMGatewayManager();
    // Without an IM manager the list is empty, and the request does not fail.
    return { channels: im ? listScheduledTaskChannels(im) : [] };
  });
  bridge.handle(
    scheduledTasks.listChannelConversations,
    'Failed to list conversations',
    (channel, accountId, filterAccountId) => ({
      conversations: listConversations(deps, channel, accountId, filterAccountId),
    }),
  );
}

const shownTask = (task: ScheduledTask): ScheduledTask => ({ ...task, state: shownState(task.state) });

/**
 * Lists the conversations of a channel that a task can report to. The account filter runs before
 * duplicates are removed, so only mappings that passed it compete with each other.
 */
function listConversations(
  deps: ScheduledTaskHandlerDeps,
  channel: string,
  accountId?: string,
  filterAccountId?: string,
): ScheduledTaskConversationOption[] {
  const platform = PlatformRegistry.platformOfChannel(channel);
  const store = deps.getIMGatewayManager()?.getIMStore();
  // An unknown channel and a missing store both give an empty list.
  if (!platform || !store) return [];
  // Uses || so that an empty filterAccountId falls back too: '' with accountId 'a1' selects 'a1'.
  const selectedAccountId = filterAccountId || accountId;
  const bindings: PlatformAgentBindings = store.getIMSettings().platformAgentBindings ?? {};
  const raw = store.listSessionMappings(platform, selectedAccountId);
  const filtered = filterConversationMappingsForSelectedAccount(raw, platform, selectedAccountId, bindings);
  const deduped = dedupeConversationMappings(filtered);
  const ids = { channel, platform, accountId, filterAccountId, selectedAccountId };
  logChannelConversationList({ ...ids, raw, filtered, deduped, bindings });
  return deduped.map(({ imConversationId, coworkSessionId, lastActiveAt }) => {
    const title = deps.getCoworkSessionTitle(coworkSessionId)?.trim();
    // Keeps a title like 'Weekly report'. One like '[Chat] Anna' matches the pattern of automatic
    // titles and gives way to a name made from the conversation id, as does a missing or blank
    // title.
    const isChosen = title && !AUTO_CHANNEL_TITLE_RE.test(title);
    const { peerKind } = parseImConversationId(imConversationId);
    return {
      conversationId: imConversationId,
      platform,
      coworkSessionId,
      lastActiveAt,
      ...(peerKind && { peerKind }),
      displayName: isChosen ? title : imConversationDisplayName(imConversationId),
    };
  });
}
