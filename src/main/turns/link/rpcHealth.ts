/*
 * Recognises time-outs by the text of the error and keeps a 30-second window in which the gateway
 * counts as slow.
 */
import { gatewayRequestTimeoutText } from '@shared/runtime';

const GATEWAY_RPC_DEGRADED_MS = 30_000;

export function isGatewayRequestTimeout(error: unknown, method: string): boolean {
  return error instanceof Error && error.message.includes(gatewayRequestTimeoutText(method));
}

/** Remembers time-outs of the gateway. While it is slow, dispensable requests about sessions are skipped. */
export class RpcHealth {
  private degradedUntil = 0;

  get isDegraded(): boolean {
    return performance.now() < this.degradedUntil;
  }

  /**
   * Other errors leave the window alone. Another time-out restarts it: after failures at 0 s and
   * 20 s it ends at 50 s.
   */
  failed(method: string, error: unknown): void {
    if (!isGatewayRequestTimeout(error, method)) return;
    this.degradedUntil = performance.now() + GATEWAY_RPC_DEGRADED_MS;
    console.warn(
      `[OpenClawRuntime] gateway RPC timed out for ${method}; session RPCs are degraded for ${GATEWAY_RPC_DEGRADED_MS}ms:`,
      error,
    );
  }

  reset(): void {
    this.degradedUntil = 0;
  }
}
