/** What the sync works with. Every function concerns one session. */
export interface TurnHistoryAccess {
  /** The running turn, if there is one. */
  getTurn(sessionId: string): { sessionKey: string; turnToken: number } | undefined;
  /** Returns nothing if there is no gateway to ask. */
  requestHistory(sessionKey: string, limit: number): Promise<unknown[] | undefined>;
  handleThinkingHistory(sessionId: string, history: unknown[]): void;
  handleBackfillHistory(sessionId: string, history: unknown[]): void;
}

const THINKING_SYNC_DEBOUNCE_MS = 250;
const TOOL_RESULT_BACKFILL_DEBOUNCE_MS = 2_000;
const MESSAGES_PER_CALL = 3;
const FURTHER_MESSAGES = 5;
const MAX_MESSAGES = 30;

/** One kind of fetch: its calls gather until the session is quiet for a moment. */
interface Kind {
  delayMs: number;
  /** Whether the calls are tried again after a failure. */
  retries: boolean;
  failure: string;
  handle(sessionId: string, history: unknown[]): void;
  waiting: Map<string, Set<string>>;
  timers: Map<string, NodeJS.Timeout>;
}

/** Reads small parts of the history while a turn runs, for runtimes whose events do not tell everything. */
export class OpenClawTurnHistorySync {
  private readonly thinking: Kind;
  private readonly backfill: Kind;

  constructor(private readonly access: TurnHistoryAccess) {
    this.thinking = {
      delayMs: THINKING_SYNC_DEBOUNCE_MS,
      retries: false,
      failure: '[OpenClawRuntime] tool-boundary thinking history sync failed:',
      handle: (sessionId, history) => access.handleThinkingHistory(sessionId, history),
      waiting: new Map(),
      timers: new Map(),
    };
    this.backfill = {
      delayMs: TOOL_RESULT_BACKFILL_DEBOUNCE_MS,
      retries: true,
      failure: '[OpenClawRuntime] incremental backfill chat.history fetch failed:',
      handle: (sessionId, history) => access.handleBackfillHistory(sessionId, history),
      waiting: new Map(),
      timers: new Map(),
    };
  }

  scheduleThinking(sessionId: string, toolCallId: string): void {
    this.schedule(this.thinking, sessionId, [toolCallId]);
  }

  scheduleToolResultBackfill(sessionId: string, toolCallId: string): void {
    this.schedule(this.backfill, sessionId, [toolCallId]);
  }

  clearSession(sessionId: string): void {
    for (const { timers, waiting } of [this.thinking, this.backfill]) {
      clearTimeout(timers.get(sessionId));
      timers.delete(sessionId);
      waiting.delete(sessionId);
    }
  }

  /** The object can be used afterwards. */
  dispose(): void {
    for (const { waiting } of [this.thinking, this.backfill]) {
      for (const sessionId of [...waiting.keys()]) this.clearSession(sessionId);
    }
  }

  private schedule(kind: Kind, sessionId: string, toolCallIds: string[]): void {
    kind.waiting.set(sessionId, new Set([...(kind.waiting.get(sessionId) ?? []), ...toolCallIds]));
    clearTimeout(kind.timers.get(sessionId));
    kind.timers.set(
      sessionId,
      setTimeout(() => void this.fetch(kind, sessionId), kind.delayMs),
    );
  }

  private async fetch(kind: Kind, sessionId: string): Promise<void> {
    const toolCallIds = [...(kind.waiting.get(sessionId) ?? [])];
    this.forget(kind, sessionId);
    const turn = this.access.getTurn(sessionId);
    if (toolCallIds.length === 0 || !turn?.sessionKey) return;
    const isCurrent = () => this.access.getTurn(sessionId)?.turnToken === turn.turnToken;
    const limit = Math.min(MESSAGES_PER_CALL * toolCallIds.length + FURTHER_MESSAGES, MAX_MESSAGES);
    try {
      const history = await this.access.requestHistory(turn.sessionKey, limit);
      if (history && isCurrent()) kind.handle(sessionId, history);
    } catch (error) {
      console.warn(kind.failure, error);
      if (kind.retries && isCurrent()) this.schedule(kind, sessionId, toolCallIds);
    }
  }

  private forget({ timers, waiting }: Kind, sessionId: string): void {
    timers.delete(sessionId);
    waiting.delete(sessionId);
  }
}
