/** The source of skills from the runtime's public registry. Also the id of that filter. */
export const SkillMarketplaceSource = { ClawHub: 'clawhub' } as const;

/** Whether the skill screens offer to copy skills from the runtime. */
export const ENABLE_OPENCLAW_SKILL_SYNC = false;
