export * from './activeSkills';
export * from './analytics';
export { mergeMarketplaceSkills, skillMarketplace } from './marketplace';
export { skillService } from './skillService';
export { useSkillDescriptions } from './useSkillDescriptions';
