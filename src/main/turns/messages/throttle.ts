import type { CoworkStore } from '@main/cowork';
import type { CoworkMessageMetadata, CoworkRuntimeEvents } from '@shared/cowork/records';
import { guarded } from '../turns';

const MESSAGE_UPDATE_THROTTLE_MS = 50;
const STORE_UPDATE_THROTTLE_MS = 500;
const FULL_DISK_RETRY_MS = 1_000;

export interface ThrottleDeps {
  store: Pick<CoworkStore, 'updateMessage'>;
  emitMessageUpdate(...update: CoworkRuntimeEvents['messageUpdate']): void;
  /** Whether the row still streams: a late write must not undo its final state. */
  isStreaming(sessionId: string, messageId: string): boolean;
}

/** The runtime sends at the same pace. A timer for the rest of an interval would cost more than being early. */
const NEARLY_MS = 5;

/** The first call of an interval acts at once, the last one at its end; those between them are superseded. */
class Throttle {
  private readonly lastAt = new Map<string, number>();
  private readonly pending = new Map<string, { timer: NodeJS.Timeout; act: () => void }>();

  constructor(private readonly intervalMs: number) {}

  run(id: string, act: () => void): void {
    const waiting = this.pending.get(id);
    const rest = this.intervalMs - (Date.now() - (this.lastAt.get(id) ?? 0));
    if (rest <= NEARLY_MS) {
      this.cancel(id);
      this.lastAt.set(id, Date.now());
      act();
    } else if (waiting) {
      waiting.act = act;
    } else {
      this.pending.set(id, { act, timer: setTimeout(() => this.actNow(id), rest) });
    }
  }

  /** Acts after a while, unless it is cancelled. The program does not stay for it. */
  postpone(id: string, act: () => void, delayMs: number): void {
    this.cancel(id);
    this.pending.set(id, { act, timer: setTimeout(() => this.actNow(id), delayMs).unref() });
  }

  cancel(id: string): void {
    clearTimeout(this.pending.get(id)?.timer);
    this.pending.delete(id);
  }

  forget(id: string): void {
    this.cancel(id);
    this.lastAt.delete(id);
  }

  forgetAll(): void {
    for (const id of [...this.pending.keys()]) this.cancel(id);
    this.lastAt.clear();
  }

  private actNow(id: string): void {
    const waiting = this.pending.get(id);
    this.pending.delete(id);
    this.lastAt.set(id, Date.now());
    if (waiting) guarded('a delayed update of a message', waiting.act);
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

  clearPendingMessageUpdate(messageId: string): void {
    this.updates.cancel(messageId);
  }

  /** Writes a row as it is to stay. A full disk delays that, unless a newer text comes or the row is deleted. */
  writeFinal(sessionId: string, messageId: string, content: string, metadata: CoworkMessageMetadata): void {
    this.forget(messageId);
    try {
      this.deps.store.updateMessage(sessionId, messageId, { content, metadata });
    } catch (error) {
      if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      const again = () => this.writeFinal(sessionId, messageId, content, metadata);
      this.writes.postpone(messageId, again, FULL_DISK_RETRY_MS);
    }
  }

  /** What is still under way for the row is dropped. */
  forget(messageId: string): void {
    this.updates.forget(messageId);
    this.writes.forget(messageId);
  }

  forgetUpdates(): void {
    this.updates.forgetAll();
  }
}
