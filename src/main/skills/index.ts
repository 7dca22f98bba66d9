export { getClawHubUrl } from './market/clawHubUrl';
export type { SkillManager } from './skillManager';
export { openSkills, startSkills } from './start';
export type { SkillStore } from './store/skillStore';
