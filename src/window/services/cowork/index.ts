/*
 * Gathers the functions of the neighbouring modules into one object and adds almost no logic of
 * its own. The modules that are spread in contribute everything they export, so a new export there
 * becomes a member here, and of two members with the same name the later one wins silently.
 * Stopping goes through the function that also informs the follow-up coordinator, so that a
 * stopped turn does not leave the queue waiting for it to start. Queued messages reach that same
 * coordinator through two small wrappers.
 */
import { loadConfig, updateConfig, updateSessionPolicy } from './config';
import { compactContext } from './context/compaction';
import { refreshContextUsage, scheduleContextUsageRefresh } from './context/usage';
import { logDiagnostic } from './diagnostics';
import * as engine from './engine';
import { followUps, stopSessionRuntime } from './followUps';
import { runGoalCommand } from './goals';
import { cleanupListeners, init } from './lifecycle';
import * as memory from './memory';
import { respondToPermission } from './permissions';
import { continueSession, startSession } from './sending';
import * as changes from './sessions/changes';
import { clearSession, reportActiveSession } from './sessions/current';
import * as exports from './sessions/exports';
import * as list from './sessions/list';
import { finishSessionNavigation, loadSession } from './sessions/load';
import {
  loadLatestMessages,
  loadMessageWindowAroundIndex,
  loadMoreMessages,
  loadNewerMessages,
} from './sessions/messages';
import { loadSessionMessageRailIndex } from './sessions/railIndex';
import { abortBtw, askInSideChat, submitBtw } from './sideQuestions';
import { submitSteer } from './steering';

export { buildCoworkContinuationSystemPrompt } from './followUps/systemPrompt';

/** All session requests go through this service. It also copies the main process's events into the state. */
export const coworkService = {
  init,
  cleanupListeners,
  logDiagnostic,

  loadConfig,
  updateConfig,
  updateSessionPolicy,

  ...list,
  loadSession,
  finishSessionNavigation,
  clearSession,
  reportActiveSession,
  loadMoreMessages,
  loadNewerMessages,
  loadLatestMessages,
  loadMessageWindowAroundIndex,
  loadSessionMessageRailIndex,
  ...changes,
  ...exports,

  startSession,
  continueSession,
  stopSession: stopSessionRuntime,
  submitSteer,
  submitBtw,
  askInSideChat,
  abortBtw,
  runGoalCommand,
  /** Sends a queued message now: at once, or in place of the turn that is running. */
  submitQueuedFollowUp: (sessionId: string, steerId: string) => followUps.submitSelected(sessionId, steerId),
  // Differs from the member above only for a session whose status is unknown: this one stops it
  // before sending, the other sends at once. If the session is known not to be running, both send
  // without a stop.
  interruptForQueuedFollowUp: (sessionId: string, steerId: string) => followUps.interruptAndSubmit(sessionId, steerId),
  respondToPermission,
  ...memory,

  refreshContextUsage,
  scheduleContextUsageRefresh,
  compactContext,

  loadOpenClawEngineStatus: engine.loadOpenClawEngineStatus,
  getOpenClawEngineStatus: engine.loadOpenClawEngineStatus,
  getOpenClawEngineStatusSnapshot: engine.getOpenClawEngineStatusSnapshot,
  onOpenClawEngineStatus: engine.onOpenClawEngineStatus,
  installOpenClawEngine: engine.installOpenClawEngine,
  retryOpenClawInstall: engine.retryOpenClawInstall,
  restartOpenClawGateway: engine.restartOpenClawGateway,
  repairOpenClawGatewayState: engine.repairOpenClawGatewayState,
  checkApiConfig: engine.checkApiConfig,
};
