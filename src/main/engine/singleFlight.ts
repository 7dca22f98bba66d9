/** Calls during a run share its result. */
export class SingleFlight<Result> {
  current: Promise<Result> | null = null;

  run(start: () => Promise<Result>): Promise<Result> {
    this.current ??= start().finally(() => {
      this.current = null;
    });
    return this.current;
  }
}
