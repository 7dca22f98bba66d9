import type { GatewayRpcClient, RuntimeAdapter } from './types';

/** Wraps the gateway's client, which is attached later. Until then there is no client and no work. */
export class AttachedAdapter {
  private adapter: RuntimeAdapter | null = null;
  private readonly otherWork: (() => boolean)[] = [];

  attach(adapter: RuntimeAdapter): void {
    this.adapter = adapter;
  }

  /** Adds work of the gateway that belongs to no session. */
  alsoBusyWhile(isBusy: () => boolean): void {
    this.otherWork.push(isBusy);
  }

  async ensureGatewayRpcClient(): Promise<GatewayRpcClient | null> {
    return (await this.adapter?.ensureGatewayRpcClient()) ?? null;
  }

  async disconnectGatewayClient(): Promise<void> {
    try {
      await this.adapter?.disconnectGatewayClient();
    } catch (error) {
      console.warn('[OpenClaw] gateway link could not be closed before the gateway stops:', error);
    }
  }

  /** The gateway must not be restarted while this is true. */
  hasActiveGatewayWorkloads(): boolean {
    return (this.adapter?.getActiveSessionIds().length ?? 0) > 0 || this.otherWork.some(isBusy => isBusy());
  }
}
