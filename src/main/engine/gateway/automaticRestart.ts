import { gwDiagTs } from '@main/ground/localTime';

const GATEWAY_RESTART_DELAYS = [3000, 5000, 10_000, 20_000, 30_000];
export const GATEWAY_MAX_RESTART_ATTEMPTS = GATEWAY_RESTART_DELAYS.length;

/**
 * Restarts a crashed gateway with growing delays, until the attempts are used up. There is at most one pending restart.
 */
export class AutomaticRestart {
  private attempts = 0;
  private timer: NodeJS.Timeout | null = null;

  constructor(
    private readonly restart: () => void,
    private readonly delays = GATEWAY_RESTART_DELAYS,
  ) {}

  /** Returns false after the last attempt. */
  schedule(): boolean {
    if (this.timer) return true;
    const delay = this.delays[this.attempts];
    if (delay === undefined) return false;
    this.attempts++;
    console.log(`${gwDiagTs()} gateway restart ${this.attempts}/${GATEWAY_MAX_RESTART_ATTEMPTS} in ${delay}ms`);
    this.timer = setTimeout(() => {
      this.timer = null;
      this.restart();
    }, delay);
    return true;
  }

  cancel(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
  }

  /** Starts counting from zero. */
  reset(): void {
    this.attempts = 0;
  }
}
