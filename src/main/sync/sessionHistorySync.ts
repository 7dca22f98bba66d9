import type { CoworkStore } from '@main/cowork';
import type { CoworkRuntimeEvents } from '@shared/cowork/records';
import { isManagedSessionKey, isSubagentSessionKey } from '@shared/cowork/sessionKeys';
import type { GatewayClientLike } from '@shared/runtime';
import { findMissingAnswer } from './history/lastAnswer';
import { SystemMessageSync } from './history/systemMessages';
import { importCronRunHistory, type ShownRun } from './jobs/runHistorySync';
import { buildSubagentChildHistorySyncPlan } from './subagents/childHistorySync';

/** Keeps stored conversations up to date with the runtime's history. */
export interface SessionHistorySync {
  syncSessionHistoryFromGateway(sessionId: string, sessionKey: string): Promise<void>;
  /**
   * Brings a finished run of a scheduled job into its conversation. Resolves to false if that has to be tried again.
   * Never throws.
   */
  syncCronRunHistory(run: ShownRun): Promise<boolean>;
  /**
   * Deletes sessions of the runtime with their transcripts, including earlier ones that failed for lack of a gateway.
   * Has to be called after each connection too. Never throws.
   */
  deleteGatewaySessionTranscripts(sessionKeys: string[]): Promise<void>;
}

/** What the sync needs from its surroundings. */
export interface HistorySyncAccess {
  getGatewayClient(): GatewayClientLike | null;
  isSessionActive(sessionId: string): boolean;
  emitMessage(...args: CoworkRuntimeEvents['message']): void;
  emitMessageUpdate(...args: CoworkRuntimeEvents['messageUpdate']): void;
  notifySessionsChanged(sessionId: string): void;
}

const GATEWAY_SESSION_DELETE_TIMEOUT_MS = 5_000;
const HISTORY_TIMEOUT_MS = 10_000;
/** Enough to contain the last answer, even if many tool calls follow it. */
const HISTORY_LIMIT = 50;
/** How many messages of a helper's conversation or of a job's run are synced. */
const FINAL_HISTORY_SYNC_LIMIT = 1_000;

type MessageStore = Pick<
  CoworkStore,
  | 'getSession'
  | 'getSessionMessages'
  | 'getSessionMessagesFrom'
  | 'countSessionMessages'
  | 'updateMessage'
  | 'addMessage'
  | 'insertMessageBeforeId'
  | 'replaceSessionMessages'
  | 'replaceConversationMessages'
  | 'extendConversation'
>;

/** Creates the sync between the stored conversations and the runtime's history. */
export function createSessionHistorySync(store: MessageStore, access: HistorySyncAccess): SessionHistorySync {
  const doomedKeys = new Set<string>();
  const systemMessages = new SystemMessageSync({ store, emitMessage: access.emitMessage });

  /** Reads the runtime's history of a session. Returns undefined during a turn, which writes to the session itself. */
  async function readHistory(sessionId: string, sessionKey: string, limit: number): Promise<unknown[] | undefined> {
    const answer = await access
      .getGatewayClient()
      ?.request<{ messages?: unknown }>('chat.history', { sessionKey, limit }, { timeoutMs: HISTORY_TIMEOUT_MS });
    return Array.isArray(answer?.messages) && !access.isSessionActive(sessionId) ? answer.messages : undefined;
  }

  async function syncSubagentChildHistory(sessionId: string, sessionKey: string): Promise<void> {
    try {
      const history = await readHistory(sessionId, sessionKey, FINAL_HISTORY_SYNC_LIMIT);
      if (!history?.length) return;
      systemMessages.syncSystemMessagesFromHistory(sessionId, sessionKey, history);
      // A full result may be incomplete, so don't replace the conversation by it.
      if (history.length >= FINAL_HISTORY_SYNC_LIMIT || !store.getSession(sessionId, 0)) return;
      const plan = buildSubagentChildHistorySyncPlan(store.getSessionMessages(sessionId), history);
      // What the user has discussed there with the agent is not in the helper's history and would be lost.
      const isAnswerLost = plan.entriesToStore.at(-1)?.type === 'user' && plan.localEntries.at(-1)?.type !== 'user';
      if (!plan.changed || isAnswerLost) return;
      store.replaceSessionMessages(sessionId, plan.entriesToStore);
      access.notifySessionsChanged(sessionId);
    } catch (error) {
      console.warn('[SubagentHistorySync] failed - sessionId:', sessionId, 'error:', error);
    }
  }

  async function syncCronRunHistory(run: ShownRun): Promise<boolean> {
    const { sessionId, sessionKey } = run;
    try {
      const history = await readHistory(sessionId, sessionKey, FINAL_HISTORY_SYNC_LIMIT);
      if (!history) return false;
      const isShown = (history.length > 0 || run.promptId) && store.getSession(sessionId, 0) !== null;
      if (isShown && importCronRunHistory(store, run, history)) access.notifySessionsChanged(sessionId);
      return true;
    } catch (error) {
      console.warn('[CronHistorySync] failed - sessionId:', sessionId, 'error:', error);
      return false;
    }
  }

  return {
    syncCronRunHistory,

    async syncSessionHistoryFromGateway(sessionId, sessionKey) {
      if (isSubagentSessionKey(sessionKey)) return syncSubagentChildHistory(sessionId, sessionKey);
      if (!isManagedSessionKey(sessionKey)) return;
      const history = await readHistory(sessionId, sessionKey, HISTORY_LIMIT);
      if (history) completeLastAnswer(store, access, sessionId, history);
    },

    async deleteGatewaySessionTranscripts(sessionKeys) {
      for (const key of sessionKeys) {
        if (key) doomedKeys.add(key);
        systemMessages.forget(key);
      }
      if (doomedKeys.size === 0) return;
      const client = access.getGatewayClient();
      if (!client) {
        console.warn(
          '[OpenClawRuntime] could not delete gateway session transcripts because the gateway client is unavailable',
        );
        return;
      }
      for (const key of doomedKeys) {
        doomedKeys.delete(key);
        try {
          await client.request(
            'sessions.delete',
            { key, deleteTranscript: true },
            { timeoutMs: GATEWAY_SESSION_DELETE_TIMEOUT_MS },
          );
          console.log(`[OpenClawRuntime] deleted gateway session transcript for ${key}`);
        } catch (error) {
          console.warn(`[OpenClawRuntime] failed to delete gateway session transcript for ${key}:`, error);
          if (access.getGatewayClient() === client) continue;
          // The connection was lost. Try again after the next one.
          doomedKeys.add(key);
          return;
        }
      }
    },
  };
}

function completeLastAnswer(
  store: MessageStore,
  { emitMessageUpdate, notifySessionsChanged }: HistorySyncAccess,
  sessionId: string,
  history: unknown[],
): void {
  const change = findMissingAnswer(store.getSession(sessionId)?.messages ?? [], history);
  if (change?.kind === 'complete') {
    const { id, metadata } = change.message;
    const final = { ...metadata, isStreaming: false, isFinal: true };
    store.updateMessage(sessionId, id, { content: change.text, metadata: final });
    emitMessageUpdate(sessionId, id, change.text, final);
  }
  if (change?.kind === 'add') {
    const { text, model, before } = change;
    const metadata = { isStreaming: false, isFinal: true, ...(model && { model }) };
    const answer = { type: 'assistant' as const, content: text, metadata };
    if (before) store.insertMessageBeforeId(sessionId, before.id, answer);
    else store.addMessage(sessionId, answer);
    // Only announce a change: a new message would make the session look active again.
    notifySessionsChanged(sessionId);
  }
}
