import type { LocalizedText } from '../localizedText';

export const KitReferenceSource = { CrubelAiKits: 'crubelai-kits' } as const;

/** The key under which the installed kits are stored. */
export const KitStoreKey = { Installed: 'kits_installed' } as const;

/** A kit that the user has selected for a turn. Stored with the message. */
export interface KitReference {
  kind: 'kit';
  id: string;
  name?: string;
  uri: string;
  source: 'crubelai-kits';
}

export const buildKitReferenceUri = (kitId: string) =>
  `kit://${encodeURIComponent(kitId)}@${KitReferenceSource.CrubelAiKits}`;

/** Everything that the selected kits contain, merged. */
export interface ResolvedKitCapabilities {
  skillIds: string[];
  mcpServers: unknown[];
  connectors: unknown[];
}

export interface KitSkill {
  id: string;
  name?: LocalizedText;
  description?: LocalizedText;
}

/** A kit in the catalogue, as the store sends it. Anything may be missing. */
export interface MarketplaceKit {
  id: string;
  name?: LocalizedText;
  description?: LocalizedText;
  /** Address of a picture. */
  icon?: string;
  author?: string;
  version?: string;
  /** Example prompts. */
  tryAsking?: LocalizedText[];
  skills?: { bundle?: string; bundleSha256?: string; bundleSizeBytes?: number; list?: KitSkill[] };
  mcpServers?: unknown[];
  connectors?: unknown[];
}

export interface InstalledKitRecord {
  id: string;
  version: string;
  installedAt: number;
  /** `metadata` has the names from the catalogue, by the ids of the installed skills. */
  skills: { skillIds: string[]; metadata?: Record<string, KitSkill> } | null;
  mcpServers: unknown[];
  connectors: unknown[];
}

export type InstalledKits = Record<string, InstalledKitRecord>;

export interface KitInstallRequest {
  kitId: string;
  bundleUrl: string;
  version: string;
  skillListIds: string[];
  skillList: KitSkill[];
  mcpServers: unknown[] | null;
  connectors: unknown[] | null;
}
