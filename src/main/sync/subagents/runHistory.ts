/*
 * Finds the messages of a helper's run in the nearest place that has them: memory, then the
 * database, then the runtime. What is fetched gets repeatable ids and goes into memory; it is also
 * stored if the run is over. Memory is trusted for ended runs alone, so an open run is read anew.
 * Failures to fetch give an empty list, and failures to store are logged without withholding the
 * messages.
 */
import { createHash } from 'node:crypto';
import type { CoworkMessage } from '@shared/cowork/records';
import type { SubagentRunStatus } from '@shared/cowork/subagents';
import type { GatewayClientLike } from '@shared/runtime';
import { parseSubagentGatewayHistoryMessages } from './historyParser';
import type { SubagentMessageStore } from './subagentMessageStore';
import type { SubagentRunStore } from './subagentRunStore';

const HISTORY_LIMIT = 100;
const REQUEST_TIMEOUT_MS = 10_000;

interface Access {
  runs: SubagentRunStore;
  messages: SubagentMessageStore;
  getGatewayClient(): GatewayClientLike | null;
  statusOf(runId: string): SubagentRunStatus | undefined;
}

/**
 * Provides the conversations of helpers for the windows. They are read from the runtime during a run, and stored when
 * it has ended.
 */
export class SubagentRunHistory {
  /**
   * Also filled during a run, so a copy from that time would be returned once the run is over
   * unless forget removes it first.
   */
  private readonly cached = new Map<string, CoworkMessage[]>();

  constructor(private readonly access: Access) {}

  async get(runId: string, sessionKey: string): Promise<CoworkMessage[]> {
    const cached = this.cached.get(runId);
    // An empty list is not accepted either, which lets a later call find messages.
    if (cached?.length && this.isOver(runId)) return cached;
    const persisted = this.loadPersistedMessages(runId);
    if (persisted) return persisted;
    console.log('[SubagentTracker] getSubTaskHistory: fetching history for runId:', runId, 'key:', sessionKey);
    return this.fetch(sessionKey, runId);
  }

  /** Has to be called when a run continues or ends, because the stored conversation may be incomplete. */
  forget(runId: string): void {
    this.cached.delete(runId);
  }

  forgetAll(): void {
    this.cached.clear();
  }

  /**
   * A run without a known status is not over: its cached messages are passed by and fetched ones
   * are not stored.
   */
  private isOver(runId: string): boolean {
    const status = this.access.statusOf(runId);
    return status === 'done' || status === 'error';
  }

  private async fetch(sessionKey: string, runId: string): Promise<CoworkMessage[]> {
    const client = this.access.getGatewayClient();
    // This empty list is not cached, so the next call tries again.
    if (!client) return [];
    try {
      const { messages: raw } = await client.request<{ messages?: unknown }>(
        'chat.history',
        { sessionKey, limit: HISTORY_LIMIT },
        { timeoutMs: REQUEST_TIMEOUT_MS },
      );
      if (!Array.isArray(raw) || raw.length === 0) {
        console.log('[SubagentTracker] fetchSubagentHistory: no messages returned for key:', sessionKey);
        return [];
      }
      // The ids are replaced before caching and storing, so a message has the same id whichever
      // place it comes from.
      const messages = withLastingIds(runId, parseSubagentGatewayHistoryMessages(raw));
      this.cached.set(runId, messages);
      // Waits for the end of the run, because persistMessages does not write a run a second time.
      if (this.isOver(runId)) this.persistMessages(runId, messages);
      console.log(
        `[SubagentTracker] fetchSubagentHistory: extracted ${messages.length} display messages for runId:`,
        runId,
      );
      return messages;
    } catch (error) {
      console.warn('[SubagentTracker] Failed to fetch subagent history:', error);
      return [];
    }
  }

  private loadPersistedMessages(runId: string): CoworkMessage[] | undefined {
    const { runs, messages } = this.access;
    // If the run is marked but has no rows, the result is undefined and the caller fetches
    // instead.
    const rows = runs.isMessagesPersisted(runId) ? messages.getMessages(runId) : [];
    if (rows.length === 0) return undefined;
    // Metadata is stored as JSON text; where there is none, the field is left out rather than set
    // to null.
    const loaded = rows.map(({ id, type, content, createdAt, metadata }) => ({
      id,
      type,
      content,
      timestamp: createdAt,
      ...(metadata && { metadata: JSON.parse(metadata) }),
    }));
    this.cached.set(runId, loaded);
    return loaded;
  }

  private persistMessages(runId: string, messages: CoworkMessage[]): void {
    const store = this.access;
    // An empty list is not marked as stored, so messages that turn up later can still be.
    if (messages.length === 0 || store.runs.isMessagesPersisted(runId)) return;
    try {
      // The sequence counts from 1 and records the order of the list.
      store.messages.insertMessages(
        runId,
        messages.map((message, index) => ({ ...message, sequence: index + 1 })),
      );
      // Marked after the insert: if that throws, the mark stays unset and a later fetch can store
      // the messages.
      store.runs.markMessagesPersisted(runId);
      console.log(`[SubagentTracker] persisted ${messages.length} messages for runId:`, runId);
    } catch (error) {
      console.warn('[SubagentTracker] Failed to persist messages for runId:', runId, error);
    }
  }
}

/**
 * Keeps the ids of messages when they are read again. Otherwise the window would collapse parts that the user has
 * opened.
 */
function withLastingIds(runId: string, messages: CoworkMessage[]): CoworkMessage[] {
  // Counts messages that share a name within this list. Two user messages at time 5000 both give
  // "run user 5000" and are told apart by 0 and 1.
  const seen = new Map<string, number>();
  return messages.map(message => {
    const { type, timestamp, metadata } = message;
    // The id of the tool call is preferred, because times the parser makes up depend on when it
    // ran. The type is included since a call and its result share that id.
    const name = `${runId} ${type} ${metadata?.toolUseId ?? timestamp}`;
    const count = seen.get(name) ?? 0;
    seen.set(name, count + 1);
    // The hash depends on nothing but name and count, so equal input gives the same 32 hex digits
    // each time.
    return { ...message, id: createHash('sha256').update(`${name} ${count}`).digest('hex').slice(0, 32) };
  });
}
