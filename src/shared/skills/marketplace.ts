import type { LocalizedText } from '../localizedText';

/** The source of skills from the runtime's public registry. Also the id of that filter. */
export const SkillMarketplaceSource = { ClawHub: 'clawhub' } as const;

/** Whether the skill screens offer to copy skills from the runtime. */
export const ENABLE_OPENCLAW_SKILL_SYNC = false;

/** A skill that can be installed. */
export interface MarketplaceSkill {
  id: string;
  name: string;
  description: LocalizedText;
  tags: string[];
  /** What `download` and `upgrade` are called with. */
  url: string;
  version: string;
  source?: { from: string; url: string; author?: string };
}

/** A filter of the catalogue. */
export interface MarketTag {
  id: string;
  en: string;
  zh: string;
}

export const CLAWHUB_MARKET_TAG: MarketTag = { id: SkillMarketplaceSource.ClawHub, en: 'ClawHub', zh: 'ClawHub' };

/** Asks for a page of the list, or searches. */
export interface ClawHubMarketplaceQuery {
  query?: string;
  limit?: number;
  /** The `nextCursor` of the page before. */
  cursor?: string;
}

export interface ClawHubMarketplacePage {
  skills: MarketplaceSkill[];
  /** Null on the last page and after a search. */
  nextCursor: string | null;
}
