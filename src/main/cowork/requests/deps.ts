import type { MainBridge } from '@main/bridge';
import type { Engine, GatewayRpcClient } from '@main/engine';
import type { Im } from '@main/im/types';
import type { AskUserAnswer } from '@main/mcp';
import type { RuntimeModelRefs } from '@main/runtimeConfig';
import type { ScheduledTasks } from '@main/scheduledTasks/types';
import type { SqliteStore } from '@main/storage';
import type { CoworkAccess } from '../coworkAccess';
import type { CoworkRouter } from '../runtime';
import type { WaitingPermissions } from './waitingPermissions';

export interface CoworkHandlerDeps extends CoworkAccess, Pick<Im, 'getIMGatewayManager'>, ScheduledTasks {
  bridge: MainBridge;
  router: CoworkRouter;
  permissions: WaitingPermissions;
  settings: Pick<SqliteStore, 'get' | 'set'>;
  engine: Pick<Engine, 'ensureOpenClawRunningForCowork' | 'syncOpenClawConfig' | 'getOpenClawEngineManager'>;
  modelRefs: Pick<
    RuntimeModelRefs,
    'resolveCoworkRunModelRef' | 'normalizeOpenClawModelRef' | 'shouldRefreshServerQuotaForSession'
  >;
  /** The link to the running gateway; none while there is no connection. */
  getGatewayClient(): GatewayRpcClient | null;
  /** A question of the agent; ids that are none of its questions are ignored. */
  resolveAskUser(requestId: string, answer: AskUserAnswer): void;
}
