import type { RunGate } from '@main/accounts/types';
import type { MainBridge } from '@main/bridge';
import type { BrowserAnnotationAssetStore } from '@main/browser';
import type { Notifications } from '@main/desktop/types';
import type { Engine, GatewayRpcClient } from '@main/engine';
import type { Im } from '@main/im/types';
import type { AskUserAnswer } from '@main/mcp';
import type { RuntimeModelRefs } from '@main/runtimeConfig';
import type { ScheduledTasks } from '@main/scheduledTasks/types';
import type { SkillManager } from '@main/skills';
import type { SqliteStore } from '@main/storage';
import type { CoworkAccess } from '../coworkAccess';
import type { CoworkRouter } from '../runtime';
import type { WaitingPermissions } from './waitingPermissions';

export interface CoworkHandlerDeps extends CoworkAccess, Pick<Im, 'getIMGatewayManager'>, ScheduledTasks {
  bridge: MainBridge;
  router: CoworkRouter;
  permissions: WaitingPermissions;
  notifications: Notifications;
  /** The pictures of annotated pages, by session. */
  screenshots: Pick<BrowserAnnotationAssetStore, 'copyDraft' | 'deleteDraft'>;
  settings: Pick<SqliteStore, 'get' | 'set'>;
  engine: Pick<Engine, 'ensureOpenClawRunningForCowork' | 'syncOpenClawConfig' | 'getOpenClawEngineManager'>;
  modelRefs: Pick<
    RuntimeModelRefs,
    'resolveCoworkRunModelRef' | 'normalizeOpenClawModelRef' | 'shouldRefreshServerQuotaForSession'
  >;
  runGate: RunGate;
  skills: Pick<SkillManager, 'handleWorkingDirectoryChange'>;
  /** Returns null while the gateway is not connected. */
  getGatewayClient(): GatewayRpcClient | null;
  /** Answers a question of the agent. Ignores other ids. */
  resolveAskUser(requestId: string, answer: AskUserAnswer): void;
}
