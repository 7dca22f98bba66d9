import { Signal } from '@shared/signal';

/** A turn's place in its session. */
export interface Place {
  /** Settled when the session is free for the turn, or the turn has been dropped. */
  begun: Signal;
  ended: Signal;
}

/** One turn at a time in each session: the first of a line is at work, the others wait for its end. */
export class Lines {
  private readonly lines = new Map<string, Place[]>();

  get sessionIds(): string[] {
    return [...this.lines.keys()];
  }

  has(sessionId: string): boolean {
    return this.lines.has(sessionId);
  }

  /** A free session is taken at once, before the caller waits for anything. */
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

  /** Ends the turn at work and lets the next one begin. */
  end(sessionId: string, error?: Error): void {
    const line = this.lines.get(sessionId);
    const place = line?.shift();
    if (!line || !place) return;
    if (line.length === 0) this.lines.delete(sessionId);
    if (error) place.ended.fail(error);
    else place.ended.settle();
    line[0]?.begun.settle();
  }

  /** Sends away those that wait. */
  dropWaiting(sessionId: string): void {
    for (const place of this.lines.get(sessionId)?.splice(1) ?? []) {
      place.begun.settle();
      place.ended.settle();
    }
  }
}
