export { SkillManager } from './skillManager';
