import fs from 'node:fs';
import path from 'node:path';
import type { Main } from '@main/app/types';
import type { Kits } from '@main/kits/types';
import { skills as members } from '@shared/skills/bridge';
import { registerSkillHandlers } from './requests';
import { SkillManager } from './skillManager';
import { SkillStore } from './store/skillStore';
import type { SkillNeighbours } from './types';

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

export function startSkills({ bridge, onStop }: Main, store: SkillStore, neighbours: SkillNeighbours) {
  const skills = new SkillManager({ store, publishChange: () => bridge.publish(members.onChanged) });
  registerSkillHandlers(bridge, skills, neighbours);
  // Without it a restarted gateway would offer a skill that the user has switched off.
  skills.onSkillsChanged(() => void neighbours.engine.syncOpenClawConfig({ reason: 'skills-changed' }));
  onStop('skillWatching', () => skills.stopWatching());
  return skills;
}
