/** Lets one login to a provider run at a time, and end early. */
export class CurrentLogin {
  private controller?: AbortController;

  /** `provider` is the name that the user knows. */
  constructor(private readonly provider: string) {}

  /** The signal ends the login when the user cancels it or the time is up. */
  async run<Result>(login: (signal: AbortSignal) => Promise<Result>, timeoutMs?: number): Promise<Result> {
    if (this.controller) throw new Error(`Another ${this.provider} login is already in progress`);
    const controller = new AbortController();
    this.controller = controller;
    const expire = () => controller.abort(new Error(`${this.provider} login timed out`));
    const timer = timeoutMs === undefined ? undefined : setTimeout(expire, timeoutMs);
    try {
      return await login(controller.signal);
    } finally {
      clearTimeout(timer);
      // After a cancel the next login may have begun already.
      if (this.controller === controller) this.controller = undefined;
    }
  }

  cancel() {
    this.controller?.abort(new Error('Login cancelled by user'));
    this.controller = undefined;
  }
}
