/*
 * Builds the skill domain in two steps and connects it to the rest of the program. First the store
 * is opened by itself; later the manager, the worker and the service manager are built around that
 * same store, and the request handlers are registered. Nothing is copied, watched or started until
 * the returned `run` is called. Changes flow from the manager to the windows over the bridge and,
 * once `run` has subscribed, to the engine's configuration.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { Main } from '@main/app/types';
import { NodeRuntime } from '@main/ground/nodeRuntime';
import type { Kits } from '@main/kits/types';
import { skills as members } from '@shared/skills/bridge';
import { registerSkillConfigRequests } from './email/requests';
import { recoverInterruptedUpgrades } from './install/place';
import { getClawHubUrl } from './market/clawHubUrl';
import { registerMarketRequests } from './market/requests';
import { createSkillEnvironment } from './process/environment';
import { registerSkillHandlers } from './requests';
import { registerRuntimeSkillRequests } from './runtimeRequests';
import { SkillServiceManager } from './services/skillServiceManager';
import { SkillManager } from './skillManager';
import { repairSkillFromBundled, syncBundledSkillsToUserData } from './store/bundledSkills';
import { SkillStore } from './store/skillStore';
import type { SkillNeighbours } from './types';
import { SkillWorker } from './worker/skillWorker';

/** Opens the list of skills, which other domains need before `startSkills` is called. */
export function openSkills({ shell, store }: Main, kits: Kits): SkillStore {
  const { paths, packaged } = shell.app;
  const resources = path.join(paths.resources, 'SKILLs');
  return new SkillStore({
    ...kits,
    getStore: () => store,
    userData: paths.userData,
    bundledRoot: packaged && fs.existsSync(resources) ? resources : path.join(paths.app, 'SKILLs'),
  });
}

export function startSkills({ shell, bridge, onStop }: Main, store: SkillStore, neighbours: SkillNeighbours) {
  const { engine } = neighbours;
  const { paths, packaged } = shell.app;
  const { fetch } = shell.net;
  const node = new NodeRuntime({ ...paths, packaged, executable: process.execPath, platform: process.platform });
  const worker = new SkillWorker(path.join(paths.app, 'dist', 'skillWorker.cjs'));
  const environment = createSkillEnvironment(shell.app, engine.environment);
  const skills = new SkillManager({
    ...environment,
    store,
    worker,
    fetch,
    getClawHubUrl,
    temp: paths.temp,
    resolveNodePackageCliCommand: name => node.resolveNodePackageCliCommand(name),
    publishChange: () => bridge.publish(members.onChanged),
  });
  const { placer } = skills.installer;
  const tools = {
    ...environment,
    resolveNodePackageCliCommand: (name: 'npm') => node.resolveNodePackageCliCommand(name),
    // Only a packaged program restores from its bundled copy. Otherwise the answer is false, and
    // the service manager goes on to npm.
    repairSkill: (skillDir: string) =>
      packaged ? repairSkillFromBundled(skillDir, store.getBundledSkillsRoot(), placer) : Promise.resolve(false),
  };
  const services = new SkillServiceManager({
    ...tools,
    skillRoots: [store.getSkillsRoot(), store.getBundledSkillsRoot()],
    // A skill that is not in the list counts as switched off.
    isEnabled: id => store.listSkillStates().some(skill => skill.id === id && skill.enabled),
    resolveNodeRuntimeForSpawn: env => node.resolveNodeRuntimeForSpawn(env),
  });
  registerSkillHandlers(bridge, skills, neighbours);
  registerRuntimeSkillRequests(bridge, skills, neighbours);
  registerSkillConfigRequests(bridge, store, tools);
  registerMarketRequests(bridge, fetch);

  onStop('skillWatching', () => skills.stopWatching());
  onStop('skillServices', async () => {
    // The installer is disposed of before the waiting begins. The server and the worker are then
    // stopped side by side, so the slower one sets the duration.
    skills.installer.dispose();
    await Promise.all([services.stopAll(), worker.dispose()]);
  });
  return {
    skills,
    /** Called before the first configuration, which lists the skills. */
    async run(): Promise<void> {
      // Comes before watching, so that the copying is not picked up as a series of changes. One
      // announcement below stands for all of it.
      const copied = await syncBundledSkillsToUserData(store, placer);
      // The sync above skips a skill that has an `.upgrading` folder. Here such leftovers are
      // settled, so a newer bundled version of that skill arrives with the next sync.
      recoverInterruptedUpgrades(store.getSkillsRoot());
      try {
        skills.startWatching();
      } catch (error) {
        // Without watching, the skills still work and changes made through the manager are still
        // announced, so the start goes on.
        console.error('[skills] Failed to watch skills:', error);
      }
      // Sent before the engine's listener is added, so it reaches the windows without causing a
      // configuration sync. The first configuration is still to come and lists the copied skills
      // anyway.
      if (copied) skills.notifySkillsChanged();
      // Without it a restarted gateway would offer a skill that the user has switched off.
      skills.onSkillsChanged(() => void engine.syncOpenClawConfig({ reason: 'skills-changed' }));
      // Not awaited, because installing and building with npm can take minutes and would hold up
      // the first configuration.
      void services.startAll();
      void skills.installer.removeLeftovers();
    },
  };
}
