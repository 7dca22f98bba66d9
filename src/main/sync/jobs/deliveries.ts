import type { CoworkStore } from '@main/cowork';
import { extractAgentIdFromKey, isCronSessionKey } from '@shared/cowork/sessionKeys';
import { trimmedText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';

/** The runtime needs a moment to copy the message into the conversation that it went to. */
const CRON_DELIVERY_SYNC_DELAY_MS = 2_000;

/** Where the result of a job was announced. */
export interface CronDeliveredTarget {
  channel: string;
  to: string;
  accountId?: string;
  agentId?: string;
}

/** Finds the sessions that show IM conversations. */
export interface DeliveryMirrors {
  resolveOrCreateConversationForDeliveryMirror(
    target: CronDeliveredTarget,
  ): { sessionId: string; sessionKey: string } | null;
}

export const noDeliveryMirrors: DeliveryMirrors = { resolveOrCreateConversationForDeliveryMirror: () => null };

interface DeliveryAccess {
  store: Pick<CoworkStore, 'updateSession'>;
  mirrors: DeliveryMirrors;
  syncSessionHistory(sessionId: string, sessionKey: string): Promise<void>;
  notifySessionsChanged(sessionId: string): void;
}

/** Returns undefined unless the event tells of a run whose result was delivered. */
export function extractCronDeliveredTarget(payload: unknown): CronDeliveredTarget | undefined {
  if (!isRecord(payload) || payload.action !== 'finished') return undefined;
  const delivery = recordOf(payload.delivery);
  if (payload.delivered !== true && delivery.delivered !== true) return undefined;
  const resolved = recordOf(delivery.resolved);
  const [channel, to, accountId] = [resolved.channel, resolved.to, resolved.accountId].map(trimmedText);
  if (!channel || !to) return undefined;
  const runKey = trimmedText(payload.sessionKey);
  const ownAgentId = isRecord(payload.job) && trimmedText(payload.job.agentId);
  const agentId = ownAgentId || (isCronSessionKey(runKey) && extractAgentIdFromKey(runKey));
  return { channel, to, ...(accountId && { accountId }), ...(agentId && { agentId }) };
}

/** Brings a delivered result into the session of its IM conversation, and moves that to the top of the list. */
export function scheduleImConversationSyncAfterCronDelivery(access: DeliveryAccess, payload: unknown): void {
  const target = extractCronDeliveredTarget(payload);
  if (!target) return;
  const { channel, to } = target;
  let conversation: ReturnType<DeliveryMirrors['resolveOrCreateConversationForDeliveryMirror']>;
  try {
    conversation = access.mirrors.resolveOrCreateConversationForDeliveryMirror(target);
  } catch (error) {
    console.warn('[ChannelSync] failed to resolve IM conversation after cron delivery:', error);
    return;
  }
  if (!conversation) {
    console.debug('[ChannelSync] no local conversation mapped for cron delivery target:', channel, to);
    return;
  }
  const { sessionId, sessionKey } = conversation;
  setTimeout(async () => {
    try {
      await access.syncSessionHistory(sessionId, sessionKey);
      // The message is an answer, and answers don't move a session.
      access.store.updateSession(sessionId, {}, { touchUpdatedAt: true });
      access.notifySessionsChanged(sessionId);
      console.log(
        '[ChannelSync] synced IM conversation after cron delivery.',
        `Session ${sessionId}.`,
        `SessionKey ${sessionKey}.`,
        `Channel ${channel}.`,
      );
    } catch (error) {
      console.warn('[ChannelSync] failed to sync IM conversation after cron delivery:', error);
    }
  }, CRON_DELIVERY_SYNC_DELAY_MS).unref();
}
