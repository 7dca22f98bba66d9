/** A promise that somebody else settles. */
export class Signal {
  settle!: () => void;
  fail!: (error: Error) => void;
  readonly promise = new Promise<void>((resolve, reject) => {
    this.settle = resolve;
    this.fail = reject;
  });

  constructor() {
    // Not everybody who may wait does.
    this.promise.catch(() => {});
  }
}
