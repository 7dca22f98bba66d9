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

/** Subscribes before it loads, so no event is missed in between. Later calls share the first one. */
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

/** Reloads everything whose events may have been missed while the connection was lost. */
async function catchUp(): Promise<void> {
  const { currentSessionId, contextMaintenanceSessionIds } = coworkState();
  // The event for the end of maintenance may have been missed, and it is not repeated.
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
