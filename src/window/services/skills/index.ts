export * from './activeSkills';
export * from './analytics';
export { getSkillName, SKILL_CREATOR_ID } from './builtInSkills';
export { emailAccounts } from './emailAccounts';
export { mergeMarketplaceSkills, skillMarketplace } from './marketplace';
export { skillService } from './skillService';
export { useSkillDescriptions } from './useSkillDescriptions';
