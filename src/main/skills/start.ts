import fs from 'node:fs';
import path from 'node:path';
import type { Main } from '@main/app/types';
import { NodeRuntime } from '@main/ground/nodeRuntime';
import type { Kits } from '@main/kits/types';
import { skills as members } from '@shared/skills/bridge';
import { recoverInterruptedUpgrades } from './install/place';
import { getClawHubUrl } from './market/clawHubUrl';
import { createSkillEnvironment } from './process/environment';
import { registerSkillHandlers } from './requests';
import { SkillManager } from './skillManager';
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
  const { paths } = shell.app;
  const node = new NodeRuntime({
    ...paths,
    packaged: shell.app.packaged,
    executable: process.execPath,
    platform: process.platform,
  });
  const worker = new SkillWorker(path.join(paths.app, 'dist', 'skillWorker.cjs'));
  const skills = new SkillManager({
    ...createSkillEnvironment(shell.app, engine.environment),
    resolveNodePackageCliCommand: name => node.resolveNodePackageCliCommand(name),
    store,
    worker,
    getClawHubUrl,
    fetch: shell.net.fetch,
    temp: paths.temp,
    publishChange: () => bridge.publish(members.onChanged),
  });
  registerSkillHandlers(bridge, skills, neighbours);
  // Without it a restarted gateway would offer a skill that the user has switched off.
  skills.onSkillsChanged(() => void engine.syncOpenClawConfig({ reason: 'skills-changed' }));

  onStop('skillWatching', () => skills.stopWatching());
  onStop('skillServices', () => {
    skills.installer.dispose();
    return worker.dispose();
  });
  return {
    skills,
    /** Called before the first configuration, which lists the skills. */
    async run(): Promise<void> {
      recoverInterruptedUpgrades(store.getSkillsRoot());
      skills.startWatching();
      void skills.installer.removeLeftovers();
    },
  };
}
