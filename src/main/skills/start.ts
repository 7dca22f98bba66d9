import path from 'node:path';
import type { Main } from '@main/app/types';
import type { Kits } from '@main/kits/types';
import { SkillManager } from './skillManager';

export function startSkills({ shell, store }: Main, kits: Kits): SkillManager {
  const { userData, resources } = shell.app.paths;
  return new SkillManager({ ...kits, getStore: () => store, userData, bundledRoot: path.join(resources, 'SKILLs') });
}
