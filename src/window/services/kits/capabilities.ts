import {
  buildKitReferenceUri,
  type InstalledKits,
  type KitReference,
  KitReferenceSource,
  type MarketplaceKit,
  type ResolvedKitCapabilities,
} from '@shared/kits/records';
import type { SkillRecord } from '@shared/skills/records';
import { resolveLocalizedText } from '@window/services/i18n';

/** What a turn is sent with, besides its text. */
export interface CoworkCapabilitySelection {
  /** The skills that the user has selected, as far as they can be used. */
  directSkillIds: string[];
  /** These and the skills of the selected kits. */
  runtimeSkillIds: string[];
  kitReferences: KitReference[];
  resolvedKitCapabilities: ResolvedKitCapabilities;
}

const listOrNone = (value: unknown) => (Array.isArray(value) ? value : []);

/** Kits that are not installed bring nothing. */
export function resolveSelectedKitCapabilities(
  kitIds: string[],
  installedKits: InstalledKits,
): ResolvedKitCapabilities {
  const kits = kitIds.flatMap(id => installedKits[id] ?? []);
  return {
    skillIds: [...new Set(kits.flatMap(({ skills }) => skills?.skillIds ?? []))],
    mcpServers: kits.flatMap(({ mcpServers }) => listOrNone(mcpServers)),
    connectors: kits.flatMap(({ connectors }) => listOrNone(connectors)),
  };
}

export const buildKitReferences = (kitIds: string[], marketplaceKits: MarketplaceKit[]): KitReference[] =>
  kitIds.map(id => {
    const name = marketplaceKits.find(kit => kit.id === id)?.name;
    const text = name && resolveLocalizedText(name);
    const uri = buildKitReferenceUri(id);
    return { kind: 'kit', id, ...(text && { name: text }), uri, source: KitReferenceSource.CrubelAiKits };
  });

/** Turns what is selected in the composer into what the turn is sent with. */
export function buildCoworkCapabilitySelection(
  skillIds: string[],
  kitIds: string[],
  skills: Pick<SkillRecord, 'id' | 'enabled' | 'skillPath'>[],
  installedKits: InstalledKits,
  marketplaceKits: MarketplaceKit[],
): CoworkCapabilitySelection {
  const usable = new Set(skills.filter(({ enabled, skillPath }) => enabled && skillPath.trim()).map(({ id }) => id));
  const keepUsable = (ids: string[]) => [...new Set(ids)].filter(id => usable.has(id));
  const directSkillIds = keepUsable(skillIds);
  const resolvedKitCapabilities = resolveSelectedKitCapabilities(kitIds, installedKits);
  return {
    directSkillIds,
    runtimeSkillIds: keepUsable([...directSkillIds, ...resolvedKitCapabilities.skillIds]),
    kitReferences: buildKitReferences(kitIds, marketplaceKits),
    resolvedKitCapabilities,
  };
}
