import { gwDiagTs } from '@main/ground/localTime';
import { OPENCLAW_AGENT_TIMEOUT_SECONDS } from '@shared/runtime';

const DEFERRED_RESTART_POLL_MS = 1000;

/** Longer than the limit of a turn, so no running work is interrupted. New turns wait in the meantime. */
const DEFERRED_RESTART_MAX_WAIT_MS = (OPENCLAW_AGENT_TIMEOUT_SECONDS + 60) * 1000;

export interface DeferredRestartDeps {
  /** Whether the gateway is working or starting. */
  isGatewayBusy(): boolean;
  restart(reason: string, options: { ignoreActiveWork: boolean }): void;
}

/** Restarts the gateway as soon as its work is done. */
export class DeferredRestart {
  private pending: { reason: string; poll: NodeJS.Timeout; limit: NodeJS.Timeout } | null = null;

  constructor(private readonly deps: DeferredRestartDeps) {}

  get isPending(): boolean {
    return this.pending !== null;
  }

  /** Does nothing if a restart is pending, because that will use the latest configuration. */
  schedule(reason: string): void {
    if (this.pending) {
      console.log(`${gwDiagTs()} scheduleDeferredGatewayRestart: already scheduled, skipping (reason: ${reason})`);
      return;
    }
    console.log(
      `${gwDiagTs()} scheduleDeferredGatewayRestart: scheduling deferred restart, polling every ${DEFERRED_RESTART_POLL_MS}ms, ` +
        `max wait ${DEFERRED_RESTART_MAX_WAIT_MS}ms (reason: ${reason})`,
    );
    this.pending = {
      reason,
      poll: setInterval(() => this.poll(), DEFERRED_RESTART_POLL_MS),
      limit: setTimeout(() => {
        console.warn(
          `${gwDiagTs()} scheduleDeferredGatewayRestart: max wait exceeded, forcing restart (reason: ${reason})`,
        );
        this.execute(true);
      }, DEFERRED_RESTART_MAX_WAIT_MS),
    };
  }

  /** Restarts if the gateway is idle. */
  poll(): void {
    if (this.pending && !this.deps.isGatewayBusy()) this.execute(false);
  }

  cancel(): void {
    clearInterval(this.pending?.poll);
    clearTimeout(this.pending?.limit);
    this.pending = null;
  }

  private execute(ignoreActiveWork: boolean): void {
    const { reason } = this.pending!;
    this.cancel();
    console.log(`${gwDiagTs()} executeDeferredGatewayRestart: performing deferred restart (reason: ${reason})`);
    this.deps.restart(`deferred:${reason}`, { ignoreActiveWork });
  }
}
