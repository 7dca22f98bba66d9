/**
 * Names the channels of the two catalogues, with the same values as in the skills' `bridge.ts`.
 */
export const SkillIpcChannel = {
  FetchMarketplace: 'skills:fetchMarketplace',
  FetchClawHub: 'skills:fetchClawHub',
} as const;
