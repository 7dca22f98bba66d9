export { downloadFile } from './install/downloadFile';
export type { ReadySkill } from './install/place';
export { getClawHubUrl } from './market/clawHubUrl';
export type { SkillManager } from './skillManager';
export { openSkills, startSkills } from './start';
export type { SkillStore } from './store/skillStore';
