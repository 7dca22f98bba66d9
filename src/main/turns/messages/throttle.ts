import type { CoworkStore } from '@main/cowork';
import type { CoworkMessageMetadata, CoworkRuntimeEvents } from '@shared/cowork/records';
import { guarded } from '../turns';

const MESSAGE_UPDATE_THROTTLE_MS = 50;
const STORE_UPDATE_THROTTLE_MS = 500;

export interface ThrottleDeps {
  store: Pick<CoworkStore, 'updateMessage'>;
  emitMessageUpdate(...update: CoworkRuntimeEvents['messageUpdate']): void;
  /** Whether the row still streams: a late write must not undo its final state. */
  isStreaming(sessionId: string, messageId: string): boolean;
}

/** The first call of an interval acts at once, the last one at its end; those between them are superseded. */
class Throttle {
  private readonly lastAt = new Map<string, number>();
  private readonly timers = new Map<string, NodeJS.Timeout>();

  constructor(private readonly intervalMs: number) {}

  run(id: string, act: () => void): void {
    const elapsed = Date.now() - (this.lastAt.get(id) ?? 0);
    this.cancel(id);
    if (elapsed >= this.intervalMs) {
      this.lastAt.set(id, Date.now());
      act();
      return;
    }
    const timer = setTimeout(() => {
      this.timers.delete(id);
      this.lastAt.set(id, Date.now());
      guarded('a delayed update of a message', act);
    }, this.intervalMs - elapsed);
    this.timers.set(id, timer);
  }

  isPending(id: string): boolean {
    return this.timers.has(id);
  }

  /** Counts as an update: the next one waits a full interval. */
  skip(id: string): void {
    this.cancel(id);
    this.lastAt.set(id, Date.now());
  }

  cancel(id: string): void {
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
  }

  forget(id: string): void {
    this.cancel(id);
    this.lastAt.delete(id);
  }

  forgetAll(): void {
    for (const id of [...this.timers.keys()]) this.cancel(id);
    this.lastAt.clear();
  }
}

/**
 * Rows that grow while one looks. The gateway sends whole texts, so what is skipped loses nothing; the final text is
 * written by whoever ends the row.
 */
export class MessageThrottle {
  private readonly updates = new Throttle(MESSAGE_UPDATE_THROTTLE_MS);
  private readonly writes = new Throttle(STORE_UPDATE_THROTTLE_MS);

  constructor(private readonly deps: ThrottleDeps) {}

  throttledEmitMessageUpdate(sessionId: string, messageId: string, content: string): void {
    this.updates.run(messageId, () => this.deps.emitMessageUpdate(sessionId, messageId, content));
  }

  throttledStoreUpdateMessage(
    sessionId: string,
    messageId: string,
    content: string,
    metadata: CoworkMessageMetadata,
  ): void {
    this.writes.run(messageId, () => {
      if (this.deps.isStreaming(sessionId, messageId)) {
        this.deps.store.updateMessage(sessionId, messageId, { content, metadata });
      }
    });
  }

  isStoreUpdatePending(messageId: string): boolean {
    return this.writes.isPending(messageId);
  }

  skipStoreUpdate(messageId: string): void {
    this.writes.skip(messageId);
  }

  clearPendingMessageUpdate(messageId: string): void {
    this.updates.cancel(messageId);
  }

  /** The row is final. */
  forget(messageId: string): void {
    this.updates.forget(messageId);
    this.writes.forget(messageId);
  }

  forgetUpdates(): void {
    this.updates.forgetAll();
  }
}
