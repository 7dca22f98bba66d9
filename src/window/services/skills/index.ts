export * from './activeSkills';
export * from './analytics';
export { emailAccounts } from './emailAccounts';
export { mergeMarketplaceSkills, skillMarketplace } from './marketplace';
export { skillService } from './skillService';
export { useSkillDescriptions } from './useSkillDescriptions';
