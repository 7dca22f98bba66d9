/**
 * Events of a session that the window does not list yet wait until the list has been read, and then happen in the
 * order in which they came. Those of all other sessions happen at once.
 */
export class SessionEventOrder {
  private readonly held = new Map<string, (() => void)[]>();

  fold(sessionId: string, apply: () => void): void {
    const queue = this.held.get(sessionId);
    if (queue) queue.push(apply);
    else apply();
  }

  /**
   * Runs an event without a session id now, and again after the events that are held back. It must tolerate running
   * twice.
   */
  foldEverywhere(apply: () => void): void {
    apply();
    for (const queue of this.held.values()) queue.push(apply);
  }

  async holdUntil(sessionId: string, ready: () => Promise<void>): Promise<void> {
    if (this.held.has(sessionId)) return;
    const queue: (() => void)[] = [];
    this.held.set(sessionId, queue);
    try {
      await ready();
    } finally {
      this.held.delete(sessionId);
      for (const apply of queue) applyAlone(apply);
    }
  }
}

/** A handler that throws must not stop the ones after it. */
function applyAlone(apply: () => void): void {
  try {
    apply();
  } catch (error) {
    reportError(error);
  }
}
