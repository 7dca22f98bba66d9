import type { EventEmitter } from 'node:events';
import type { MainBridge } from '@main/bridge';
import type { Engine } from '@main/engine';
import type { AskUserAnswer } from '@main/mcp';
import type { RuntimeModelRefs } from '@main/runtimeConfig';
import type { SqliteStore } from '@main/storage';
import type { CoworkRuntime } from '@main/turns';
import type { CoworkForkCompactionSummary, CoworkGoal, CoworkRuntimeEvents } from '@shared/cowork/records';
import type { CoworkAccess } from '../coworkAccess';
import type { WaitingPermissions } from './waitingPermissions';

/** The runs of all sessions. What the runtime behind it cannot do fails with a text that says so. */
export interface CoworkRouter
  extends Required<Omit<CoworkRuntime, 'on' | 'off'>>,
    Pick<EventEmitter<CoworkRuntimeEvents>, 'on' | 'off'> {
  submitBtw(sessionId: string, question: string, runId: string): Promise<object>;
  abortBtw(sessionId: string, runId: string): Promise<object>;
  runGoalCommand(sessionId: string, command: string): Promise<CoworkGoal | null>;
  compactContext(sessionId: string): Promise<object>;
  getForkCompactionSummary(sessionId: string, beforeCreatedAt?: number): Promise<CoworkForkCompactionSummary | null>;
}

export interface CoworkHandlerDeps extends CoworkAccess {
  bridge: MainBridge;
  router: CoworkRouter;
  permissions: WaitingPermissions;
  settings: Pick<SqliteStore, 'get' | 'set'>;
  engine: Pick<Engine, 'ensureOpenClawRunningForCowork' | 'syncOpenClawConfig' | 'getOpenClawEngineManager'>;
  modelRefs: Pick<
    RuntimeModelRefs,
    'resolveCoworkRunModelRef' | 'normalizeOpenClawModelRef' | 'shouldRefreshServerQuotaForSession'
  >;
  /** A question of the agent; ids that are none of its questions are ignored. */
  resolveAskUser(requestId: string, answer: AskUserAnswer): void;
  /** Nothing while there is no IM. */
  getIMGatewayManager(): {
    getIMStore(): {
      getSessionMappingByCoworkSessionId(sessionId: string): unknown;
      deleteSessionMappingByCoworkSessionId(sessionId: string): unknown;
    } | null;
  } | null;
  /** The agent's instructions for reminders and scheduled tasks; may be empty. */
  buildScheduledTaskEnginePrompt(): string;
}
