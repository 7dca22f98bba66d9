import type { GatewayClientLike } from '@shared/runtime';

/** What skills need of domains that come later. */
export interface SkillNeighbours {
  engine: {
    /** Updates the runtime's files. Never throws; the result contains errors. */
    syncOpenClawConfig(options: { reason: string }): Promise<{ success: boolean; error?: string }>;
    getOpenClawEngineManager(): { getStateDir(): string };
    environment: { getNodeToolEnv(): Promise<Record<string, string>> };
  };
  /** Starts the gateway if necessary. Returns null if it is not connected afterwards. */
  connectGateway(): Promise<Pick<GatewayClientLike, 'request'> | null>;
}
