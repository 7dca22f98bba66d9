import { gwDiagTs } from '@main/ground/localTime';

const GATEWAY_RESTART_DELAYS = [3000, 5000, 10_000, 20_000, 30_000];
export const GATEWAY_MAX_RESTART_ATTEMPTS = GATEWAY_RESTART_DELAYS.length;

/** Brings a crashed gateway back, later each time, until a person has to look. At most one restart is pending. */
export class AutomaticRestart {
  private attempts = 0;
  private timer: NodeJS.Timeout | null = null;

  constructor(
    private readonly restart: () => void,
    private readonly delays = GATEWAY_RESTART_DELAYS,
  ) {}

  /** False when the attempts are used up. */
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

  /** The next crash counts as the first. */
  reset(): void {
    this.attempts = 0;
  }
}
