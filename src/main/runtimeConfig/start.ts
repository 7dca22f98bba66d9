/*
 * Connects the configuration writer with the rest of the application. The enterprise settings are
 * imported first, then the writer is created and attached to the engine, and last come the model
 * references, which share the writer's `surroundings`. State that can change is handed over as
 * functions, so a sync reads the values of that moment and not those of the start. Importing files
 * and migrating agents are only returned as functions, since the caller has to run them at the
 * right time.
 */
import type { AccountAccess } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import { buildOpenClawSessionConfig, type Engine, loadOpenClawSessionPolicyConfig } from '@main/engine';
import { getHiddenPluginIds } from '@main/plugins';
import type { Providers } from '@main/providers';
import type { ScheduledTasks } from '@main/scheduledTasks/types';
import type { SkillManager, SkillStore } from '@main/skills';
import type { CoworkAgent, CoworkConfig, CoworkUserPlugin } from '@shared/cowork/records';
import { migrateAgentModelRefs } from './agents/agentModelMigration';
import { RuntimeModelRefs } from './agents/runtimeModelRefs';
import type { EnterpriseConfig } from './enterprise';
import type { AgentTarget } from './enterprise/importAgents';
import { applyMemorySwitch } from './memory/memorySwitch';
import { OpenClawConfigSync } from './openClawConfigSync';
import { migrateMainAgentWorkspace } from './workspace/mainWorkspaceMigration';
import { getMainAgentWorkspacePath } from './workspace/paths';

export interface RuntimeConfigNeighbours {
  accounts: AccountAccess;
  providers: Providers;
  skills: SkillStore;
  engine: Engine;
  scheduledTasks: ScheduledTasks;
  enterprise: EnterpriseConfig;
  /**
   * Called once at the start, unlike `getCoworkStore`, which the functions below call again when
   * they need it.
   */
  getAgentManager(): AgentTarget;
  getCoworkStore(): {
    setConfig(updates: Partial<CoworkConfig>): void;
    getConfig(): CoworkConfig;
    listAgents(): CoworkAgent[];
    getAgent(id: string): CoworkAgent | null;
    updateAgent(id: string, updates: { model: string }): unknown;
    getSession(id: string, messageLimit: number): { modelOverride: string; agentId: string } | null;
    listUserPlugins(): CoworkUserPlugin[];
  };
}

/** Creates the writer of the runtime's files for the engine, and the model names used in these files. */
export function startRuntimeConfig({ shell, store, settings }: Main, neighbours: RuntimeConfigNeighbours) {
  const { accounts, providers, skills, engine, scheduledTasks, enterprise, getCoworkStore } = neighbours;
  // Comes before the writer is created, so whatever has been stored when this returns is there for
  // the writer's first read.
  enterprise.importSettings({
    coworkSetConfig: updates => getCoworkStore().setConfig(updates),
    agents: neighbours.getAgentManager(),
  });
  const { apiConfig, compatProxy } = providers;
  // The fields below the two spreads win over equal names in them. A spread copies only own
  // properties, so functions on a class prototype would be missing here.
  const configSync = new OpenClawConfigSync({
    ...engine.getConfigSyncInputs(),
    ...scheduledTasks,
    userData: shell.app.paths.userData,
    apiConfig,
    proxies: {
      getOpenClawTokenProxyPort: accounts.getOpenClawTokenProxyPort,
      // Wrapped in a function to keep `compatProxy` as `this` and to ask for the current value at
      // each call.
      getCoworkOpenAICompatProxyBaseURL: () => compatProxy.getCoworkOpenAICompatProxyBaseURL(),
      getCoworkOpenAICompatProxyToken: () => compatProxy.getCoworkOpenAICompatProxyToken(),
    },
    getCoworkConfig: () => getCoworkStore().getConfig(),
    getAgents: () => getCoworkStore().listAgents(),
    getUserPlugins() {
      // Worked out at each call, so a plug-in that becomes hidden is left out from the next read
      // on, although the store still lists it.
      const hidden = getHiddenPluginIds({ app: shell.app.paths.app, extensions: engine.extensions });
      return getCoworkStore()
        .listUserPlugins()
        .filter(({ pluginId }) => !hidden.has(pluginId));
    },
    getBrowserWebAccessConfig: () => settings.get().browserWebAccess,
    isEnterprise: () => enterprise.isEnterprise(),
    mergeEnterpriseConfig: config => enterprise.mergeConfig(config),
    getEnterpriseSecrets: () => enterprise.getSecretVariables(),
    getSessionConfig: () => buildOpenClawSessionConfig(loadOpenClawSessionPolicyConfig(store)),
    getSkillsList: () => skills.listSkillStates(),
  });
  engine.attachConfigSync(configSync);
  const manager = engine.getOpenClawEngineManager();

  const modelRefs = new RuntimeModelRefs({
    apiConfig,
    surroundings: configSync.surroundings,
    getConfigPath: () => manager.getConfigPath(),
    getEnterprisePrimaryModel: () => enterprise.getPrimaryModel(),
    // The limit of 0 asks for no messages, since the declared result has just the model and the
    // agent.
    getSession: id => getCoworkStore().getSession(id, 0),
    getAgent: id => getCoworkStore().getAgent(id),
  });
  return {
    modelRefs,
    /** Has to be called before the first configuration, and before the skills that come with the program are copied. */
    importEnterpriseFiles: (skillManager: SkillManager): Promise<void> =>
      enterprise.importFiles({
        skills: skillManager,
        mcpServers: engine.mcpServers,
        workspace: getMainAgentWorkspacePath(manager.getStateDir()),
      }),
    /**
     * Updates data from earlier versions. Has to be called before the first configuration, which creates the workspace.
     */
    migrateAgents(): void {
      // Both settings are read before the steps that work on the state directory. The workspace
      // migration comes first, then the memory switch, and the agents are listed only after both.
      const agents = getCoworkStore();
      const { workingDirectory, memoryEnabled } = agents.getConfig();
      migrateMainAgentWorkspace(manager.getStateDir(), workingDirectory, store);
      applyMemorySwitch(manager.getStateDir(), memoryEnabled);
      migrateAgentModelRefs({
        defaultModelRef: modelRefs.resolveDefaultAgentModelRef(),
        availableProviders: modelRefs.buildAvailableOpenClawProviders(),
        agents: agents.listAgents(),
        // Calls the method on the store, so it keeps its `this` inside the migration.
        updateAgent: (id, updates) => agents.updateAgent(id, updates),
      });
    },
  };
}
