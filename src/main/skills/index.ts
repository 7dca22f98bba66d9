export type { SkillManager } from './skillManager';
export { startSkills } from './start';
