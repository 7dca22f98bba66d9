import type { AccountAccess } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import { sendTo } from '@main/bridge';
import { McpStore } from '@main/mcp';
import type { ApiConfigResolver } from '@main/providers';
import { engine as members } from '@shared/openclawEngine/bridge';
import { Engine, type EngineDeps } from './engine';
import { createProxyPreference } from './environment/proxyPreference';
import { SystemProxy } from './environment/systemProxy';
import { followSettings } from './followSettings';
import { registerEngineRequests } from './requests';

export interface EngineNeighbours extends Pick<EngineDeps, 'permissions' | 'resolveDesktopSessionId' | 'computerUse'> {
  accounts: Pick<AccountAccess, 'waitForPendingTokenRefresh'>;
  apiConfig: Pick<ApiConfigResolver, 'getCurrentApiConfig'>;
}

/** Creates the engine. It starts with `bootstrap`, after the missing parts have been attached. */
export function startEngine(main: Main, { accounts, apiConfig, ...neighbours }: EngineNeighbours) {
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
    getCurrentApiConfig: () => apiConfig.getCurrentApiConfig(),
    waitForPendingTokenRefresh: () => accounts.waitForPendingTokenRefresh(),
  });
  onStop('gateway', () => engine.dispose());
  registerEngineRequests(bridge, engine, store);

  const manager = engine.getOpenClawEngineManager();
  mainWindow.on('loaded', window => sendTo(window.page, members.onProgress, manager.getStatus()));
  const settingsFollowed = followSettings(
    settings,
    {
      getPhase: () => manager.getStatus().phase,
      syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
    },
    createProxyPreference(shell.net, systemProxy),
  );

  return {
    engine,
    async bootstrap(): Promise<void> {
      await settingsFollowed;
      await engine.bootstrapOpenClawEngine({ reason: 'startup' });
    },
  };
}
