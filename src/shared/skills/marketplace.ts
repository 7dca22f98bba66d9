/** Marks skills that come from the agent runtime's public registry; also the id of that filter. */
export const SkillMarketplaceSource = { ClawHub: 'clawhub' } as const;

/** While false, the skill screens offer no copying of skills from the agent runtime. */
export const ENABLE_OPENCLAW_SKILL_SYNC = false;
