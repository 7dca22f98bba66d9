/*
 * Wires the turn runtime to its neighbours and returns the handles that other parts of the main
 * process use. The adapter is built first from the stores, the engine manager and a set of
 * callbacks; the router is then put on top of it, and the request handlers get both. After that
 * the engine receives the adapter, and the hooks for system resume and shutdown are registered.
 * The returned functions ask the adapter for its client at each call, so they follow a reconnect.
 */
import type { Main } from '@main/app/types';
import type { BrowserAnnotationAssetStore } from '@main/browser';
import type { CoworkAccess } from '@main/cowork';
import type { Engine, OpenClawTokenProxy } from '@main/engine';
import type { Providers } from '@main/providers';
import { type RuntimeModelRefs, resolveModelSourceForOpenClawProvider } from '@main/runtimeConfig';
import type { ScheduledJobs } from '@main/scheduledTasks/types';
import { fetchSessionByKey, SubagentMessageStore, SubagentRunStore } from '@main/sync';
import { CoworkEngineRouter } from './engineRouter';
import { OpenClawRuntimeAdapter } from './runtimeAdapter';
import { registerCoworkSubagentHandlers } from './subagentRequests';

interface TurnNeighbours {
  cowork: CoworkAccess;
  engine: Engine;
  tokenProxy: Pick<OpenClawTokenProxy, 'consumeRecentOpenClawTokenProxyQuotaError'>;
  providers: Providers;
  modelRefs: RuntimeModelRefs;
  screenshots: BrowserAnnotationAssetStore;
  /**
   * A function and not a value, so the jobs are looked up when they are needed and need not exist
   * when turns start.
   */
  getScheduledJobs(): ScheduledJobs;
}

/** Builds what runs the sessions' turns, and gives the engine its link to the gateway. */
export function startTurns(
  { shell, store, bridge, onStop }: Main,
  { cowork, engine, tokenProxy, providers, modelRefs, screenshots, getScheduledJobs }: TurnNeighbours,
) {
  const { apiConfig, compatProxy } = providers;
  const runtime = new OpenClawRuntimeAdapter(cowork.getCoworkStore(), engine.getOpenClawEngineManager(), {
    appVersion: shell.app.version,
    bridge,
    screenshots,
    subagentRuns: new SubagentRunStore(store.getDatabase()),
    subagentMessages: new SubagentMessageStore(store.getDatabase()),
    normalizeModelRef: reference => modelRefs.normalizeOpenClawModelRef(reference),
    // Reading the error also consumes it, so one quota error is reported to one caller. The
    // runtime learns only whether there was one.
    consumeRecentQuotaError: () => tokenProxy.consumeRecentOpenClawTokenProxyQuotaError() !== null,
    setCoworkProxySessionId: id => compatProxy.setCoworkProxySessionId(id),
    onGatewayClientReady() {
      // `runtime` is still being assigned while the constructor runs, so this callback must not be
      // called before the constructor returns.
      const client = runtime.getGatewayClient();
      if (client) void engine.mcpServers.checkServers(client);
      getScheduledJobs().onGatewayReady();
    },
    getScheduledJobs,
    // An empty folder from the agent's settings falls back to the user's home folder.
    getDefaultCwd: agentId => cowork.resolveAgentDefaultWorkingDirectory(agentId) || shell.app.paths.home,
    // The provider list is read anew at each call, so changed settings take effect without a
    // restart.
    resolveModelSource: id => resolveModelSourceForOpenClawProvider(id, apiConfig.listProviderSourceEntries()),
  });
  const router = new CoworkEngineRouter({ getCurrentEngine: () => 'openclaw', openclawRuntime: runtime });
  registerCoworkSubagentHandlers(bridge, runtime, router);
  engine.attachRuntimeAdapter(runtime);
  engine.alsoBusyWhile(() => runtime.hasHeartbeat());
  shell.app.on('resume', () => runtime.onSystemResume());
  onStop('coworkSessions', () => {
    console.log('[Main] Stopping cowork sessions...');
    router.stopAllSessions();
  });
  onStop('gatewayClient', () => runtime.disconnectGatewayClient());
  const getGatewayClient = () => runtime.getGatewayClient();
  return {
    router,
    getGatewayClient,
    link: runtime,
    fetchSessionByKey: (key: string, options: { sessionId?: string }) =>
      fetchSessionByKey(
        {
          stateDir: engine.getOpenClawEngineManager().getStateDir(),
          getGatewayClient,
          store: cowork.getCoworkStore(),
        },
        key,
        options,
      ),
    /** Starts the gateway if necessary. */
    async connectGateway() {
      // The client is fetched after the wait, because connecting may have created or replaced it.
      await runtime.connectGatewayIfNeeded();
      return getGatewayClient();
    },
  };
}
