import type { CoworkStore } from '@main/cowork';
import type { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkMessageMetadata, CoworkRuntimeEvents } from '@shared/cowork/records';
import { guarded } from '../turns';

const MESSAGE_UPDATE_THROTTLE_MS = 50;
const STORE_UPDATE_THROTTLE_MS = 500;
const FULL_DISK_RETRY_MS = 1_000;

export interface ThrottleDeps {
  store: Pick<CoworkStore, 'updateMessage' | 'updateSession'>;
  emitMessageUpdate(...update: CoworkRuntimeEvents['messageUpdate']): void;
  /** Checked before a delayed write, which must not replace the row's final state. */
  isStreaming(sessionId: string, messageId: string): boolean;
}

/** The runtime sends at the same interval. Acting up to 5 ms early saves a timer for almost every event. */
const NEARLY_MS = 5;

/** Runs the first call of an interval at once and the last one at its end, and drops those between them. */
class Throttle {
  private readonly lastAt = new Map<string, number>();
  private readonly pending = new Map<string, { timer: NodeJS.Timeout; act: () => void }>();

  constructor(private readonly intervalMs: number) {}

  run(id: string, act: () => void): void {
    const waiting = this.pending.get(id);
    const rest = this.intervalMs - (performance.now() - (this.lastAt.get(id) ?? Number.NEGATIVE_INFINITY));
    if (rest <= NEARLY_MS) {
      this.cancel(id);
      this.lastAt.set(id, performance.now());
      act();
    } else if (waiting) {
      waiting.act = act;
    } else {
      this.pending.set(id, { act, timer: setTimeout(() => this.actNow(id), rest) });
    }
  }

  /** Runs `act` after a delay, unless it is cancelled. It does not keep the program alive. */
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
    this.lastAt.set(id, performance.now());
    if (waiting) guarded('a delayed update of a message', waiting.act);
  }
}

/**
 * Limits how often a growing row is written and shown. Nothing is lost, because every event has the whole text, and
 * `writeFinal` stores the last one.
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

  /** Writes the final text of a row. While the disk is full it tries again, until the row changes or is deleted. */
  writeFinal(sessionId: string, messageId: string, content: string, metadata: CoworkMessageMetadata): void {
    this.forget(messageId);
    this.writeUntilStored(messageId, () => this.deps.store.updateMessage(sessionId, messageId, { content, metadata }));
  }

  /** Writes the status of a session. While the disk is full it tries again, until there is a newer status. */
  writeStatus(sessionId: string, status: CoworkSessionStatus): void {
    this.writes.forget(sessionId);
    this.writeUntilStored(sessionId, () => this.deps.store.updateSession(sessionId, { status }));
  }

  private writeUntilStored(id: string, write: () => void): void {
    try {
      write();
    } catch (error) {
      if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
      this.writes.postpone(id, () => this.writeUntilStored(id, write), FULL_DISK_RETRY_MS);
    }
  }

  /** Cancels the delayed updates of a row, or the delayed status of a session. */
  forget(id: string): void {
    this.updates.forget(id);
    this.writes.forget(id);
  }

  forgetUpdates(): void {
    this.updates.forgetAll();
  }
}
