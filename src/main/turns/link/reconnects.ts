/**
 * Retries a lost connection by timer. `schedule` starts the timer, `attempt` connects, and a
 * failure leads back to `schedule` with a longer delay. The count of attempts runs on until a
 * connect succeeds or the caller starts over.
 */
const GATEWAY_RECONNECT_DELAYS = [500, 1_000, 2_000, 5_000, 10_000, 30_000];
const GATEWAY_RECONNECT_MAX_ATTEMPTS = 10;

interface ReconnectDeps {
  isGatewayRunning(): boolean;
  connect(): Promise<void>;
}

/** Reconnects a lost link, at growing intervals and a limited number of times. */
export class Reconnects {
  /** Stops all automatic reconnects. */
  suppressed = false;
  private attempts = 0;
  private timer?: NodeJS.Timeout;

  constructor(private readonly deps: ReconnectDeps) {}

  schedule(): void {
    if (this.suppressed) {
      console.log('[GatewayReconnect] skipped reconnect scheduling because gateway reconnect is suppressed');
      return;
    }
    if (this.attempts >= GATEWAY_RECONNECT_MAX_ATTEMPTS) {
      console.error(
        `[GatewayReconnect] max attempts reached (${GATEWAY_RECONNECT_MAX_ATTEMPTS}), giving up. Restart the app to reconnect.`,
      );
      return;
    }
    // With 0 attempts made the delay is 500 ms, with 5 it is 30 s. Counts 6 to 9 lie beyond the
    // table and reuse its last entry.
    const delay = GATEWAY_RECONNECT_DELAYS[this.attempts] ?? GATEWAY_RECONNECT_DELAYS.at(-1)!;
    this.attempts++;
    console.log(
      `[GatewayReconnect] scheduling reconnect attempt ${this.attempts}/${GATEWAY_RECONNECT_MAX_ATTEMPTS} in ${delay}ms`,
    );
    // A second call replaces the waiting timer, so two never run side by side, but it has still
    // used up an attempt.
    this.cancel();
    this.timer = setTimeout(() => void this.attempt(), delay);
  }

  /** Never fails: a failure schedules the next attempt. */
  async attempt(): Promise<void> {
    this.timer = undefined;
    // Checked again, because the flag may have been set while the timer was running.
    if (this.suppressed) {
      console.log('[GatewayReconnect] skipped reconnect attempt because gateway reconnect is suppressed');
      return;
    }
    // The adapter connects as soon as the gateway runs again.
    if (!this.deps.isGatewayRunning()) {
      console.log('[GatewayReconnect] skipped reconnect attempt because the gateway is not running');
      return;
    }
    console.log(`[GatewayReconnect] attempting reconnect (attempt ${this.attempts})`);
    try {
      await this.deps.connect();
      console.log('[GatewayReconnect] reconnected successfully');
      this.attempts = 0;
    } catch (error) {
      console.warn('[GatewayReconnect] reconnect failed:', error);
      this.schedule();
    }
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  /**
   * Gives back the full number of attempts, but leaves `suppressed` as it is. Only `succeeded`
   * lifts that.
   */
  startOver(): void {
    this.cancel();
    this.attempts = 0;
  }

  succeeded(): void {
    this.startOver();
    this.suppressed = false;
  }
}
