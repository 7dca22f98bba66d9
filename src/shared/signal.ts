/** A promise that is settled from outside. */
export class Signal {
  settle!: () => void;
  fail!: (error: Error) => void;
  readonly promise = new Promise<void>((resolve, reject) => {
    this.settle = resolve;
    this.fail = reject;
  });

  constructor() {
    // Without this, a failure that nobody waits for would end the process.
    this.promise.catch(() => {});
  }
}
