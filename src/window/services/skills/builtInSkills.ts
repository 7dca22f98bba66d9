import { EMAIL_SKILL_ID } from '@shared/skills/email';
import type { SkillRecord } from '@shared/skills/records';
import type { TextKey } from '@window/texts';
import { t } from '../i18n';

export const SKILL_CREATOR_ID = 'skill-creator';

/** Agents know these skills by their ids and English descriptions. Users read these texts instead. */
const BUILT_IN_SKILLS = new Map<string, { name: TextKey; description: TextKey }>([
  [EMAIL_SKILL_ID, { name: 'skillEmailName', description: 'skillEmailDescription' }],
  [SKILL_CREATOR_ID, { name: 'skillCreatorName', description: 'skillCreatorDescription' }],
]);

/** Returns what a skill is called in the window. */
export function getSkillName({ id, name, isBuiltIn }: Pick<SkillRecord, 'id' | 'name' | 'isBuiltIn'>): string {
  const texts = isBuiltIn && BUILT_IN_SKILLS.get(id);
  return texts ? t(texts.name) : name;
}

export function describeBuiltInSkill(id: string): string | undefined {
  const texts = BUILT_IN_SKILLS.get(id);
  return texts && t(texts.description);
}
