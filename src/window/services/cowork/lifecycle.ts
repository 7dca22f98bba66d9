import { store } from '@window/state/store';
import { loadConfig } from './config';
import { forgetContextUsageRefreshes } from './context/usage';
import { logDiagnostic } from './diagnostics';
import { cleanupEngineListeners, loadOpenClawEngineStatus, setupOpenClawEngineListeners } from './engine';
import { refreshSession } from './events/sessionsChanged';
import { cleanupStreamListeners, setupStreamListeners } from './events/streamEvents';
import { loadOpenPermissions } from './permissions';
import { coworkActions, coworkState } from './sessionState';
import { loadSessions } from './sessions/list';

let started: Promise<void> | undefined;
let stopCatchingUp = () => {};

/** Listens first, so that nothing is missed between a first answer and the events after it. Once for all screens. */
export function init(): Promise<void> {
  started ??= start().catch(error => {
    started = undefined; // the next screen tries again
    throw error;
  });
  return started;
}

async function start(): Promise<void> {
  cleanupListeners();
  setupStreamListeners();
  setupOpenClawEngineListeners();
  stopCatchingUp = window.desktopBridge.rawEvents.on('bridge:reconnected', catchUp);
  await Promise.all([loadConfig(), loadSessions(), loadOpenPermissions()]);
}

export function cleanupListeners(): void {
  cleanupStreamListeners();
  cleanupEngineListeners();
  forgetContextUsageRefreshes();
  stopCatchingUp();
  started = undefined;
}

/** The link to the main process was lost for a while, and with it whatever was said meanwhile. */
async function catchUp(): Promise<void> {
  const { currentSessionId, contextMaintenanceSessionIds } = coworkState();
  // Its end is told once. If it still goes on, the turn shows as any other.
  for (const sessionId of contextMaintenanceSessionIds) {
    store.dispatch(coworkActions.setContextMaintenance({ sessionId, active: false }));
  }
  const results = await Promise.allSettled([
    loadSessions(),
    currentSessionId && refreshSession(currentSessionId),
    loadOpenClawEngineStatus(),
    loadOpenPermissions(),
  ]);
  for (const result of results) {
    if (result.status === 'rejected') {
      logDiagnostic('error', 'failed to catch up after the link to the main process was lost.', result.reason);
    }
  }
}
