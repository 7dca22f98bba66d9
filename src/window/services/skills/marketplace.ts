import { isRecord, recordsOf } from '@shared/json';
import type { LocalizedText } from '@shared/localizedText';
import {
  CLAWHUB_MARKET_TAG,
  type ClawHubMarketplacePage,
  type ClawHubMarketplaceQuery,
  type MarketplaceSkill,
  type MarketTag,
  SkillMarketplaceSource,
} from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { store } from '@window/state/store';
import { resolveLocalizedText } from '../i18n';
import { describeBuiltInSkill } from './builtInSkills';

interface Catalogue {
  skills: MarketplaceSkill[];
  tags: MarketTag[];
}

type Descriptions = Map<string, LocalizedText>;

/** Joins lists of skills. Of a skill that comes twice, the later entry takes the earlier one's place. */
export function mergeMarketplaceSkills(...lists: MarketplaceSkill[][]): MarketplaceSkill[] {
  const keyOf = ({ id, url, source }: MarketplaceSkill) => `${source?.from || 'unknown'}:${source?.url || url || id}`;
  return [...new Map(lists.flat().map(skill => [keyOf(skill), skill])).values()];
}

/**
 * The maker's catalogue and the public registry as one list. Loads are kept as promises, so that two callers share one.
 * An answer that comes after the caches were cleared changes nothing: it belongs to a promise that nobody holds.
 */
class SkillMarketplace {
  private catalogue: Promise<Catalogue> | undefined;
  private registry: Promise<ClawHubMarketplacePage> | undefined;
  private searches = new Map<string, ClawHubMarketplacePage>();

  private ofCatalogue: Descriptions = new Map();
  private readonly ofMarketplace: Descriptions = new Map();

  /** Never fails: a source that is out of reach has no skills until the next forced refresh. */
  async fetchMarketplaceSkills({ forceRefresh = false } = {}) {
    if (forceRefresh) this.clearMarketplaceCache();
    this.catalogue ??= this.requestCatalogue();
    const [catalogue, registry] = await Promise.all([this.catalogue, this.browse()]);
    const hasRegistryTag = catalogue.tags.some(({ id }) => id === SkillMarketplaceSource.ClawHub);
    const skills = mergeMarketplaceSkills(catalogue.skills, registry.skills);
    this.remember(skills);
    return {
      skills,
      tags: registry.skills.length > 0 && !hasRegistryTag ? [...catalogue.tags, CLAWHUB_MARKET_TAG] : catalogue.tags,
      clawHubNextCursor: registry.nextCursor,
    };
  }

  /** Returns everything that was loaded of the registry so far, with its next page. Throws if that cannot be loaded. */
  async loadMoreClawHubSkills(): Promise<ClawHubMarketplacePage> {
    const held = this.browse();
    const { skills, nextCursor } = await held;
    if (!nextCursor) return held;
    const next = await requestRegistry({ cursor: nextCursor });
    const page = { skills: mergeMarketplaceSkills(skills, next.skills), nextCursor: next.nextCursor };
    if (this.registry === held) {
      this.registry = Promise.resolve(page);
      this.remember(next.skills);
    }
    return page;
  }

  /** Throws if the registry cannot be asked. */
  async searchClawHubSkills(text: string): Promise<ClawHubMarketplacePage> {
    const query = text.trim().replace(/\s+/g, ' ').toLowerCase();
    if (!query) return this.browse();
    const { searches } = this;
    const page = searches.get(query) ?? (await requestRegistry({ query }));
    searches.set(query, page);
    if (searches === this.searches) this.remember(page.skills);
    return page;
  }

  clearMarketplaceCache(): void {
    this.catalogue = undefined;
    this.registry = undefined;
    this.searches = new Map();
  }

  hasLocalizedSkillDescriptions(): boolean {
    return this.ofCatalogue.size + this.ofMarketplace.size > 0;
  }

  /** Returns what the catalogues say of a skill in the current language, else what it says of itself. */
  getLocalizedSkillDescription({ id, name, description }: Pick<SkillRecord, 'id' | 'name' | 'description'>): string {
    const known =
      this.ofCatalogue.get(name) ??
      this.ofCatalogue.get(id) ??
      this.ofMarketplace.get(id) ??
      describeByKits(id) ??
      describeBuiltInSkill(id) ??
      description;
    return resolveLocalizedText(known);
  }

  private browse(): Promise<ClawHubMarketplacePage> {
    this.registry ??= requestRegistry().catch(error => {
      console.warn('Failed to fetch ClawHub marketplace skills:', error);
      return { skills: [], nextCursor: null };
    });
    return this.registry;
  }

  private async requestCatalogue(): Promise<Catalogue> {
    try {
      const answer = await window.desktopBridge.skills.fetchMarketplace();
      if (!answer.success || !answer.data) throw new Error((!answer.success && answer.error) || 'Failed to fetch');
      const { marketplace, marketTags, localSkill } = readCatalogue(answer.data);
      this.ofCatalogue = new Map(
        recordsOf(localSkill).flatMap(({ id, name, description }) =>
          isLocalizedText(description) ? [name, id].flatMap(key => (isText(key) ? [[key, description]] : [])) : [],
        ) as [string, LocalizedText][],
      );
      return {
        skills: recordsOf(marketplace).flatMap(entry => toSkill(entry) ?? []),
        tags: recordsOf(marketTags).flatMap(({ id, en, zh }) =>
          isText(id) && isText(en) && isText(zh) ? { id, en, zh } : [],
        ),
      };
    } catch (error) {
      console.warn('Failed to fetch primary marketplace skills:', error);
      return { skills: [], tags: [] };
    }
  }

  private remember(skills: MarketplaceSkill[]): void {
    for (const { id, description } of skills) {
      if (typeof description !== 'string') this.ofMarketplace.set(id, description);
    }
  }
}

async function requestRegistry(query?: ClawHubMarketplaceQuery): Promise<ClawHubMarketplacePage> {
  const answer = await window.desktopBridge.skills.fetchClawHub(query);
  if (!answer.success || !answer.page) {
    throw new Error((!answer.success && answer.error) || 'Failed to fetch ClawHub skills');
  }
  return answer.page;
}

/** Kits bring descriptions of their skills. */
function describeByKits(id: string): LocalizedText | undefined {
  const kits = Object.values(store.getState().kit.installedKits);
  return kits.map(({ skills }) => skills?.metadata?.[id]?.description).find(Boolean);
}

type Entry = Record<string, unknown>;

/** The catalogue lies in the answer as an object or as a text. */
function readCatalogue(data: string): Entry {
  const value = JSON.parse(data)?.data?.value;
  const catalogue = typeof value === 'string' ? JSON.parse(value) : value;
  if (!isRecord(catalogue)) throw new Error('Unexpected answer of the skill store');
  return catalogue;
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const isLocalizedText = (value: unknown): value is LocalizedText =>
  typeof value === 'string' || (isRecord(value) && (isText(value.en) || isText(value.zh)));

/** Returns undefined for an entry that could not be shown. */
function toSkill({ id, name, description, tags, url, version, source }: Entry): MarketplaceSkill | undefined {
  if (!isText(id)) return undefined;
  const from = isRecord(source) && isText(source.from) ? source : undefined;
  return {
    id,
    name: isText(name) ? name : id,
    description: isLocalizedText(description) ? description : '',
    tags: Array.isArray(tags) ? tags.filter(isText) : [],
    url: isText(url) ? url : '',
    version: isText(version) ? version : '',
    ...(from && {
      source: {
        from: from.from as string,
        url: isText(from.url) ? from.url : '',
        ...(isText(from.author) && { author: from.author }),
      },
    }),
  };
}

export const skillMarketplace = new SkillMarketplace();
