import path from 'node:path';
import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import { engine as engineMembers } from '@shared/openclawEngine/bridge';
import { SIGNED_OUT } from '../accounts';
import { sendTo } from '../bridge';
import { createCoworkAccess, registerAgentHandlers, WaitingPermissions } from '../cowork';
import { buildOpenClawSessionConfig, createEngine, loadOpenClawSessionPolicyConfig, type SystemProxy } from '../engine';
import { noIm } from '../im/types';
import {
  ApiConfigResolver,
  CoworkConfigStore,
  CoworkOpenAICompatProxy,
  registerApiConfigRequests,
  ServerModels,
} from '../providers';
import {
  cleanupLegacyAgentsMdIdentityBlockInWorkspace,
  ensureDefaultIdentity,
  getAgentWorkspacePath,
  getMainAgentWorkspacePath,
  migrateAgentModelRefs,
  migrateMainAgentWorkspace,
  OpenClawConfigSync,
  RuntimeModelRefs,
} from '../runtimeConfig';
import { SkillManager } from '../skills';
import { resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey } from '../sync';
import { sessionsWithoutNeighbours } from './later';
import type { Main } from './main';
import { startSessions } from './sessions';

export type Agents = ReturnType<typeof startAgents>;

/** Everything behind an agent's work: sessions, models, skills and the runtime that drives them. */
export function startAgents(main: Main, systemProxy: SystemProxy) {
  const { shell, store, protector, bridge, mainWindow, onStop } = main;
  const { app } = shell;
  const { userData, resources } = app.paths;

  const cowork = createCoworkAccess(store, protector, app.paths);
  const skills = new SkillManager({
    getStore: () => store,
    userData,
    bundledRoot: path.join(resources, 'SKILLs'),
    isComputerUseKitInstalled: () => false,
  });

  const compatProxy = new CoworkOpenAICompatProxy(shell.net.fetch);
  onStop('compatibilityProxy', () => compatProxy.stopCoworkOpenAICompatProxy());
  const apiConfig = new ApiConfigResolver(store, SIGNED_OUT, new ServerModels(), compatProxy);
  registerApiConfigRequests(bridge, apiConfig, new CoworkConfigStore(userData, protector));
  const proxies = {
    getOpenClawTokenProxyPort: SIGNED_OUT.getOpenClawTokenProxyPort,
    getCoworkOpenAICompatProxyBaseURL: () => compatProxy.getCoworkOpenAICompatProxyBaseURL(),
    getCoworkOpenAICompatProxyToken: () => compatProxy.getCoworkOpenAICompatProxyToken(),
  };

  const permissions = new WaitingPermissions(bridge);
  const engine = createEngine({
    app,
    bridge,
    permissions,
    store,
    systemProxy,
    getCurrentApiConfig: () => apiConfig.getCurrentApiConfig(),
    ensureDefaultIdentity: stateDir => ensureDefaultIdentity(getMainAgentWorkspacePath(stateDir)),
    waitForPendingTokenRefresh: async () => {},
    resolveDesktopSessionId: key => resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey(store.getDatabase(), key),
    createConfigSync: inputs =>
      new OpenClawConfigSync({
        ...inputs,
        userData,
        apiConfig,
        proxies,
        systemProxy,
        getCoworkConfig: () => cowork.getCoworkStore().getConfig(),
        getAgents: () => cowork.getCoworkStore().listAgents(),
        getBrowserWebAccessConfig: () => store.get<AppConfig>(APP_CONFIG_KEY)?.browserWebAccess,
        isEnterprise: () => store.get('enterprise_config') !== undefined,
        getSessionConfig: () => buildOpenClawSessionConfig(loadOpenClawSessionPolicyConfig(store)),
        getSkillsList: () => skills.listSkillStates(),
        getUserPlugins: () => cowork.getCoworkStore().listUserPlugins(),
        buildScheduledTaskEnginePrompt: sessionsWithoutNeighbours.buildScheduledTaskEnginePrompt,
      }),
  });
  onStop('gateway', () => engine.dispose());
  const manager = engine.getOpenClawEngineManager();
  mainWindow.on('loaded', window => sendTo(window.page, engineMembers.onProgress, manager.getStatus()));

  const modelRefs = new RuntimeModelRefs({
    apiConfig,
    surroundings: engine.getOpenClawConfigSync().surroundings,
    getConfigPath: () => manager.getConfigPath(),
    getSession: id => cowork.getCoworkStore().getSession(id, 0),
    getAgent: id => cowork.getCoworkStore().getAgent(id),
  });
  const router = startSessions(main, { cowork, permissions, engine, modelRefs, apiConfig });
  registerAgentHandlers(bridge, {
    ...cowork,
    ...noIm,
    getCoworkEngineRouter: () => router,
    resolveDefaultAgentModelRef: () => modelRefs.resolveDefaultAgentModelRef(),
    syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
    cleanupLegacyAgentsMdIdentityBlockInWorkspace,
    resolveAgentWorkspacePath: id => getAgentWorkspacePath(manager.getStateDir(), id),
  });

  return {
    engine,
    /** Once the window is on its way: the runtime takes a while, and nobody waits for it. */
    async run(settingsFollowed: Promise<void>) {
      const coworkStore = cowork.getCoworkStore();
      // Before the first configuration, which fills the workspace.
      migrateMainAgentWorkspace(manager.getStateDir(), coworkStore.getConfig().workingDirectory, store);
      migrateAgentModelRefs({
        defaultModelRef: modelRefs.resolveDefaultAgentModelRef(),
        availableProviders: modelRefs.buildAvailableOpenClawProviders(),
        agents: coworkStore.listAgents(),
        updateAgent: (id, updates) => coworkStore.updateAgent(id, updates),
      });
      await compatProxy
        .startCoworkOpenAICompatProxy()
        .catch(error => console.error('[CoworkProxy] failed to start:', error));
      await settingsFollowed;
      await engine.bootstrapOpenClawEngine({ reason: 'startup' });
    },
  };
}
