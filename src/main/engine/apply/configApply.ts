/*
 * Joins the queue, the delivery and the deferred restart into the one object through which
 * settings reach the agent runtime. Each `sync` passes through the queue to `applyOpenClawConfig`,
 * which may schedule a deferred restart. Once the gateway is free, that restart comes back as
 * another `sync`, so it never runs beside a different apply. Callers that need a settled gateway
 * use `wait` first.
 */
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '../types';
import { type ApplyDeps, applyOpenClawConfig } from './applyConfig';
import { ApplyQueue } from './applyQueue';
import { ConfigDelivery } from './configDelivery';
import { DeferredRestart } from './deferredRestart';

export type ConfigApplyDeps = Omit<
  ApplyDeps,
  'delivery' | 'scheduleDeferredRestart' | 'cancelDeferredRestart' | 'configSync'
> & {
  /**
   * Called for every apply rather than once in the constructor.
   */
  getConfigSync(): ApplyDeps['configSync'];
};

/** Applies changes of the settings to the agent runtime. */
export class ConfigApply {
  private readonly delivery = new ConfigDelivery();
  private readonly queue: ApplyQueue;
  private readonly deferredRestart: DeferredRestart;

  constructor(private readonly deps: ConfigApplyDeps) {
    this.deferredRestart = new DeferredRestart({
      // Starting counts as busy, because an apply in that phase would skip the restart or defer it
      // again.
      isGatewayBusy: () =>
        deps.adapter.hasActiveGatewayWorkloads() || deps.manager.getStatus().phase === OpenClawEnginePhase.Starting,
      restart: (reason, { ignoreActiveWork }) => {
        // The files were written by an earlier apply and may not change again, so `expectedImpact`
        // alone might restart nothing; `restartGatewayIfRunning` makes sure. The promise can be
        // left alone, as errors end up in the result.
        void this.sync({ reason, restartGatewayIfRunning: true, expectedImpact: 'restart', ignoreActiveWork });
      },
    });
    this.queue = new ApplyQueue(options =>
      applyOpenClawConfig(
        {
          ...deps,
          configSync: deps.getConfigSync(),
          delivery: this.delivery,
          scheduleDeferredRestart: reason => this.scheduleDeferredRestart(reason),
          cancelDeferredRestart: () => this.deferredRestart.cancel(),
        },
        options,
      ),
    );
  }

  /** Never throws; the result contains errors. */
  sync(options: OpenClawConfigApplyOptions): Promise<OpenClawConfigApplyResult> {
    return this.queue.run(options);
  }

  /** Waits for the queued changes. Returns a status if they failed or still need a restart. */
  async wait(context: string): Promise<OpenClawEngineStatus | null> {
    const failure = await this.queue.wait(context);
    // A failure is reported before a pending restart, so the caller sees the error and not the
    // request to try again.
    if (failure) return this.pendingStatus(OpenClawEnginePhase.Error, failure);
    if (!this.deferredRestart.isPending) return null;
    const message = 'OpenClaw is applying MCP configuration. Please try again shortly.';
    return this.pendingStatus(OpenClawEnginePhase.Ready, message);
  }

  scheduleDeferredRestart(reason: string): void {
    this.deferredRestart.schedule(reason);
  }

  /** Restarts at once if possible, instead of at the next check. */
  runPendingRestart(): void {
    this.deferredRestart.poll();
  }

  dispose(): void {
    // Drops only the pending restart. Applies that are already queued still run.
    this.deferredRestart.cancel();
  }

  /** Never returns `starting`, because the window would show its start-up screen. */
  private pendingStatus(phase: OpenClawEnginePhase, message: string): OpenClawEngineStatus {
    const { version } = this.deps.manager.getStatus();
    return { phase, version, message, canRetry: true, gatewayPort: null, gatewayHttpUrl: null };
  }
}
