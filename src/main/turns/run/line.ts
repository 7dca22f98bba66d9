import { Signal } from '@shared/signal';

/** The place of a turn in its session's queue. */
export interface Place {
  /** Settled when the turn may begin, or when it was dropped from the queue. */
  begun: Signal;
  ended: Signal;
}

/** Runs one turn at a time in each session. The first of a line is running, the others wait. */
export class Lines {
  private readonly lines = new Map<string, Place[]>();

  get sessionIds(): string[] {
    return [...this.lines.keys()];
  }

  has(sessionId: string): boolean {
    return this.lines.has(sessionId);
  }

  /** Adds a turn. If the session is free, the turn is at work when this returns. */
  enter(sessionId: string): Place {
    const place: Place = { begun: new Signal(), ended: new Signal() };
    const line = this.lines.get(sessionId);
    if (line) line.push(place);
    else this.lines.set(sessionId, [place]);
    if (!line) place.begun.settle();
    return place;
  }

  isAtWork(sessionId: string, place: Place): boolean {
    return this.lines.get(sessionId)?.[0] === place;
  }

  /** Removes the running turn and lets the next one begin. */
  end(sessionId: string, error?: Error): void {
    const line = this.lines.get(sessionId);
    const place = line?.shift();
    if (!line || !place) return;
    if (line.length === 0) this.lines.delete(sessionId);
    if (error) place.ended.fail(error);
    else place.ended.settle();
    line[0]?.begun.settle();
  }

  /** Drops the turns that have not begun. */
  dropWaiting(sessionId: string): void {
    for (const place of this.lines.get(sessionId)?.splice(1) ?? []) {
      place.begun.settle();
      place.ended.settle();
    }
  }
}
