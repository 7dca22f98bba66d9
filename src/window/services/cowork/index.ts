import { loadConfig, updateConfig, updateSessionPolicy } from './config';
import { logDiagnostic } from './diagnostics';
import * as engine from './engine';
import { setupStreamListeners } from './events/streamEvents';
import { loadOpenPermissions, respondToPermission } from './permissions';
import { continueSession, requestStop, startSession } from './sending';
import { loadMoreSessions, loadSessions } from './sessions/list';
import { finishSessionNavigation, loadSession } from './sessions/load';

async function init(): Promise<void> {
  setupStreamListeners();
  engine.setupOpenClawEngineListeners();
  await Promise.all([loadConfig(), loadSessions(), loadOpenPermissions()]);
}

/** The window's only road to sessions: it asks the main process, and keeps the state in step with what it hears. */
export const coworkService = {
  init,
  loadConfig,
  updateConfig,
  updateSessionPolicy,

  loadSessions,
  loadMoreSessions,
  loadSession,
  finishSessionNavigation,

  startSession,
  continueSession,
  stopSession: requestStop,
  respondToPermission,

  loadOpenClawEngineStatus: engine.loadOpenClawEngineStatus,
  getOpenClawEngineStatus: engine.loadOpenClawEngineStatus,
  getOpenClawEngineStatusSnapshot: engine.getOpenClawEngineStatusSnapshot,
  onOpenClawEngineStatus: engine.onOpenClawEngineStatus,
  installOpenClawEngine: engine.installOpenClawEngine,
  retryOpenClawInstall: engine.retryOpenClawInstall,
  restartOpenClawGateway: engine.restartOpenClawGateway,
  repairOpenClawGatewayState: engine.repairOpenClawGatewayState,
  checkApiConfig: engine.checkApiConfig,

  logDiagnostic,
};
