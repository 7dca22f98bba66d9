/*
 * Builds the engine and the token proxy from the application's services, registers how both are
 * stopped, and connects them to the windows and the settings. Building and starting are separate:
 * the returned `bootstrap` waits for the settings, then starts the token proxy if there is a
 * server, and the engine last.
 */
import type { Accounts } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import { sendTo } from '@main/bridge';
import { McpStore } from '@main/mcp';
import type { Providers } from '@main/providers';
import { engine as members } from '@shared/openclawEngine/bridge';
import { Engine, type EngineDeps } from './engine';
import { createProxyPreference } from './environment/proxyPreference';
import { SystemProxy } from './environment/systemProxy';
import { followSettings } from './followSettings';
import { registerEngineRequests } from './requests';
import { OpenClawTokenProxy } from './tokenProxy/tokenProxy';

/**
 * The picked members are not used here but handed on to the engine as they are.
 */
export interface EngineNeighbours extends Pick<EngineDeps, 'permissions' | 'resolveDesktopSessionId' | 'computerUse'> {
  accounts: Accounts;
  providers: Providers;
}

/** Creates the engine. It starts with `bootstrap`, after the missing parts have been attached. */
export function startEngine(main: Main, { accounts, providers, ...neighbours }: EngineNeighbours) {
  const { shell, store, protector, settings, bridge, mainWindow, onStop } = main;
  const systemProxy = new SystemProxy({
    isReady: () => shell.app.ready,
    resolveProxy: url => shell.net.resolveProxy(url),
  });
  const engine = new Engine({
    ...neighbours,
    app: shell.app,
    bridge,
    mcpStore: new McpStore(store.getDatabase(), protector),
    systemProxy,
    // The function looks up `apiConfig` at each call, so the engine is not tied to the
    // configuration that held when it was built.
    getCurrentApiConfig: () => providers.apiConfig.getCurrentApiConfig(),
    waitForPendingTokenRefresh: () => accounts.waitForPendingTokenRefresh(),
  });
  onStop('gateway', () => engine.dispose());
  const tokenProxy = new OpenClawTokenProxy({
    fetch: shell.net.fetch,
    getProxyToken: () => providers.compatProxy.getCoworkOpenAICompatProxyToken(),
    getAccessToken: accounts.getAccessToken,
    refreshToken: accounts.refreshAccessToken,
    getServerBaseUrl: accounts.getServerBaseUrl,
    // A function as well, so the version is read when it is needed.
    getClientVersion: () => shell.app.version,
  });
  onStop('tokenProxy', () => tokenProxy.stop());
  registerEngineRequests(bridge, engine, store);

  const manager = engine.getOpenClawEngineManager();
  // A page that has just loaded missed the progress sent before, so it is given the current status
  // at once.
  mainWindow.on('loaded', window => sendTo(window.page, members.onProgress, manager.getStatus()));
  // Kept as a promise because this function is not async; `bootstrap` waits for it.
  const settingsFollowed = followSettings(
    settings,
    {
      // Reads the phase at each call, since it changes while the gateway starts and stops.
      getPhase: () => manager.getStatus().phase,
      syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
    },
    createProxyPreference(shell.net, systemProxy),
  );

  return {
    engine,
    tokenProxy,
    async bootstrap(): Promise<void> {
      // Must come first, so that the engine does not start before the settings are followed. If
      // this fails, neither the proxy nor the engine is started.
      await settingsFollowed;
      // The runtime's configuration names the port.
      if (accounts.getServerBaseUrl()) {
        // A failure is only logged, so the engine still starts without the proxy. Waiting here
        // matters because the port is known only after the start.
        await tokenProxy.start().catch(error => console.error('[OpenClawTokenProxy] failed to start:', error));
      }
      await engine.bootstrapOpenClawEngine({ reason: 'startup' });
    },
  };
}
