/*
 * Builds the services behind an agent's work one after the other, handing the earlier ones to the
 * later ones as plain arguments. Where two services need each other, one side gets a small
 * function that looks the other up when it is called, so the order of these lines matters.
 * Building is synchronous. The steps that take time are in the returned run method, which awaits
 * them in a fixed order, with the bootstrap of the engine at the end.
 */
import { startAccounts, startServerModels } from '../accounts';
import type { BrowserAnnotationAssetStore } from '../browser';
import { startComputerUse } from '../computerUse';
import { openCowork, startCowork } from '../cowork';
import type { Notifications } from '../desktop/types';
import { startEngine } from '../engine';
import { noIm } from '../im/types';
import { startKits } from '../kits';
import { startMcp } from '../mcp';
import { startPlugins } from '../plugins';
import { startProviders } from '../providers';
import { openEnterpriseConfig, startRuntimeConfig } from '../runtimeConfig';
import { buildScheduledTaskEnginePrompt, startScheduledTasks } from '../scheduledTasks';
import { openSkills, startSkills } from '../skills';
import { resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey } from '../sync';
import { startTurns } from '../turns';
import type { Main } from './types';

export type Agents = ReturnType<typeof startAgents>;

/** Everything behind an agent's work: sessions, models, skills and the runtime that drives them. */
export function startAgents(main: Main, screenshots: BrowserAnnotationAssetStore, notifications: Notifications) {
  const scheduledTasks = { buildScheduledTaskEnginePrompt };
  const computerUse = startComputerUse(main);
  // Both functions read constants that startEngine fills further down. Calling either while
  // startAccounts is still running would throw a ReferenceError, so accounts may use them only
  // later.
  const accounts = startAccounts(main, {
    syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
    getOpenClawTokenProxyPort: () => tokenProxy.getOpenClawTokenProxyPort(),
  });
  const skillStore = openSkills(main, computerUse);
  const enterprise = openEnterpriseConfig(main);
  const providers = startProviders(main, { accounts, enterprise });
  const cowork = openCowork(main, notifications);
  const { engine, tokenProxy, bootstrap } = startEngine(main, {
    accounts,
    providers,
    computerUse,
    permissions: cowork.permissions,
    // Asks the store for its database at each lookup instead of holding on to one.
    resolveDesktopSessionId: key =>
      resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey(main.store.getDatabase(), key),
  });
  const { modelRefs, migrateAgents, importEnterpriseFiles } = startRuntimeConfig(main, {
    accounts,
    skills: skillStore,
    providers,
    engine,
    scheduledTasks,
    enterprise,
    getAgentManager: cowork.getAgentManager,
    getCoworkStore: cowork.getCoworkStore,
  });
  const serverModels = startServerModels(main, {
    accounts,
    models: providers.apiConfig.serverModels,
    modelRefs,
    engine,
  });
  const turns = startTurns(main, {
    cowork,
    engine,
    tokenProxy,
    providers,
    modelRefs,
    screenshots,
    // Turns need the scheduled jobs and scheduled tasks need the turns. This getter breaks the
    // circle, but it must not be called before tasks is assigned below.
    getScheduledJobs: () => tasks.jobs,
  });
  const { skills, run: runSkills } = startSkills(main, skillStore, { engine, connectGateway: turns.connectGateway });
  startMcp(main, { engine });
  startKits(main, { skills, computerUse, engine });
  startPlugins(main, { engine, getCoworkStore: cowork.getCoworkStore });
  // The entries after the spread win over entries of the same name in noIm, so keep the spread
  // first.
  const tasks = startScheduledTasks(main, {
    ...noIm,
    turns,
    engine,
    getCoworkStore: cowork.getCoworkStore,
  });
  startCowork(main, cowork, {
    ...turns,
    engine,
    modelRefs,
    runGate: serverModels,
    skills,
    im: noIm,
    scheduledTasks,
    screenshots,
  });

  return {
    engine,
    handleDeepLink: accounts.handleDeepLink,
    getCoworkStore: cowork.getCoworkStore,

    /** Called once the window is opening. Starting the runtime takes a while, and nothing has to wait for it. */
    async run(): Promise<void> {
      // Not awaited here, so the warm-up runs alongside the steps below. It is awaited just before
      // bootstrap.
      const serverModelsKnown = serverModels.runStartupCacheWarmup();
      // If this rejects, run ends here: no polling, no skills and no bootstrap.
      await importEnterpriseFiles(skills);
      tasks.getCronJobService().startPolling();
      tasks.migrateRuns();
      await runSkills();
      migrateAgents();
      // A proxy that fails to start is only logged, and the rest of the start goes on without it.
      await providers.compatProxy
        .startCoworkOpenAICompatProxy()
        .catch(error => console.error('[CoworkProxy] failed to start:', error));
      await serverModelsKnown;
      await bootstrap();
    },
  };
}
