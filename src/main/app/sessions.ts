/*
 * Builds the runtime adapter and the router that carry the turns of cowork sessions, then ties
 * them to the window, the engine and the program's shutdown. Requests enter through the registered
 * handlers and reach the runtime by way of the router; the forwarder is bound with the same `deps`
 * for the way back.
 */
import {
  bindCoworkRuntimeForwarder,
  type CoworkAccess,
  registerCoworkHandlers,
  type WaitingPermissions,
} from '../cowork';
import type { Engine } from '../engine';
import type { ApiConfigResolver } from '../providers';
import { type RuntimeModelRefs, resolveModelSourceForOpenClawProvider } from '../runtimeConfig';
import { CoworkEngineRouter, OpenClawRuntimeAdapter } from '../turns';
import { sessionsWithoutNeighbours } from './later';
import type { Main } from './main';

interface SessionServices {
  cowork: CoworkAccess;
  permissions: WaitingPermissions;
  engine: Engine;
  modelRefs: RuntimeModelRefs;
  apiConfig: ApiConfigResolver;
}

/** The turns of all sessions: the window's requests lead into them, and what happens there leads back to it. */
export function startSessions(main: Main, services: SessionServices): CoworkEngineRouter {
  const { shell, store, bridge, onStop } = main;
  const { cowork, permissions, engine, modelRefs, apiConfig } = services;
  const runtime = new OpenClawRuntimeAdapter(cowork.getCoworkStore(), engine.getOpenClawEngineManager(), {
    appVersion: shell.app.version,
    bridge,
    normalizeModelRef: reference => modelRefs.normalizeOpenClawModelRef(reference),
    // The provider entries are fetched at each lookup instead of being captured once at the start.
    resolveModelSource: id => resolveModelSourceForOpenClawProvider(id, apiConfig.listProviderSourceEntries()),
  });
  const router = new CoworkEngineRouter({ getCurrentEngine: () => 'openclaw', openclawRuntime: runtime });
  // The adapter needs the engine's manager to be built, so the engine exists first and can learn
  // of the adapter only here.
  engine.attachRuntimeAdapter(runtime);
  shell.app.on('resume', () => runtime.onSystemResume());
  onStop('coworkSessions', () => {
    console.log('[Main] Stopping cowork sessions...');
    router.stopAllSessions();
  });
  onStop('gatewayClient', () => runtime.disconnectGatewayClient());

  // Names written after the two spreads win over equal names inside them.
  const deps = {
    ...cowork,
    ...sessionsWithoutNeighbours,
    bridge,
    router,
    permissions,
    settings: store,
    engine,
    modelRefs,
    // A function, so that handlers ask the runtime for its client at each use. `resolveAskUser` is
    // bound instead, which means that the engine's MCP runtime must be obtainable by now.
    getGatewayClient: () => runtime.getGatewayClient(),
    resolveAskUser: engine.getMcpRuntime().resolveAskUser.bind(engine.getMcpRuntime()),
  };
  bindCoworkRuntimeForwarder(deps);
  registerCoworkHandlers(deps);
  return router;
}
