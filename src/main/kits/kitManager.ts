import fs from 'node:fs';
import path from 'node:path';
import { type Fetch, fetchSecurely } from '@main/ground/fetchSecurely';
import { unpackZip } from '@main/ground/unpackZip';
import { downloadFile, type ReadySkill } from '@main/skills';
import {
  type InstalledKitRecord,
  type InstalledKits,
  type KitInstallRequest,
  type KitSkill,
  KitStoreKey,
} from '@shared/kits/records';
import type { BuiltInKit } from './computerUseKit';
import { collectSkillDirs, normalizeKitSkillMetadataList } from './kitSkills';

export interface KitDeps {
  builtIn: BuiltInKit;
  store: { get(key: string): unknown; set(key: string, value: unknown): void };
  fetch: Fetch;
  temp: string;
  skills: {
    /** Installs skills without a scan and enables them. Returns their ids. */
    addTrustedSkills(skills: ReadySkill[]): Promise<string[]>;
    /** Removes the skills that are still there. */
    removeSkills(ids: string[]): Promise<void>;
  };
}

/** Installs kits and remembers what belongs to them. */
export class KitManager {
  constructor(private readonly deps: KitDeps) {}

  listInstalled(): InstalledKits {
    return (this.deps.store.get(KitStoreKey.Installed) as InstalledKits | undefined) ?? {};
  }

  async install(request: KitInstallRequest): Promise<string[]> {
    const { kitId, version, bundleUrl } = request;
    console.log(`[KitStore] installing ${kitId} ${version} from ${bundleUrl}`);
    const { skills, fetch } = this.deps;
    const builtIn = this.findBuiltIn(kitId);
    builtIn?.check(request);
    const folder = fs.mkdtempSync(path.join(this.deps.temp, 'crubelai-kit-'));
    try {
      const bundle = path.join(folder, 'kit-bundle.zip');
      await downloadFile(bundleUrl, bundle, {
        fetch: (url, init) => fetchSecurely(fetch, url, init),
        refused: ({ status }) => `Download failed (HTTP ${status})`,
      });
      await builtIn?.checkBundle(bundle);
      const extracted = path.join(folder, 'extracted');
      fs.mkdirSync(extracted);
      await unpackZip(bundle, extracted);
      const found = collectSkillDirs(extracted);
      if (found.length === 0) throw new Error('No skills found in kit bundle (no SKILL.md detected)');
      await builtIn?.prepare();
      if (builtIn) await skills.removeSkills([builtIn.skillId]);
      const ready = found.map(directory => ({ directory, name: normalizeFolderName(path.basename(directory)) }));

      const earlier = this.listInstalled()[kitId]?.skills?.skillIds ?? [];
      const skillIds = await skills.addTrustedSkills(ready);
      const metadata = metadataOf(found, skillIds, request.skillList);
      const record = builtIn ? builtIn.record(skillIds, metadata) : toRecord(request, skillIds, metadata);
      this.save({ ...this.listInstalled(), [kitId]: record });
      // The skills of an earlier version would be left without a kit. A new one may have taken the name of a lost one.
      const left = earlier.filter(id => !skillIds.includes(id));
      if (left.length > 0) await skills.removeSkills(left);
      await builtIn?.installed();
      console.log(`[KitStore] installed ${kitId}: ${skillIds.join(', ')}`);
      return skillIds;
    } finally {
      await fs.promises.rm(folder, { recursive: true, force: true }).catch(() => {});
    }
  }

  async uninstall(kitId: string): Promise<void> {
    const { [kitId]: kit } = this.listInstalled();
    if (!kit) throw new Error(`Kit "${kitId}" is not installed`);
    const builtIn = this.findBuiltIn(kitId);
    await this.deps.skills.removeSkills([...(kit.skills?.skillIds ?? []), ...(builtIn ? [builtIn.skillId] : [])]);
    const { [kitId]: _removed, ...others } = this.listInstalled();
    this.save(others);
    await builtIn?.removed();
    console.log(`[KitStore] uninstalled ${kitId}`);
  }

  private findBuiltIn(kitId: string): BuiltInKit | undefined {
    const { builtIn } = this.deps;
    return kitId === builtIn.id ? builtIn : undefined;
  }

  private save(kits: InstalledKits): void {
    this.deps.store.set(KitStoreKey.Installed, kits);
  }
}

const listOrNone = (value: unknown) => (Array.isArray(value) ? value : []);

const toRecord = (
  { kitId, version, mcpServers, connectors }: KitInstallRequest,
  skillIds: string[],
  metadata: Record<string, KitSkill>,
): InstalledKitRecord => ({
  id: kitId,
  version,
  installedAt: Date.now(),
  skills: { skillIds, ...(Object.keys(metadata).length > 0 && { metadata }) },
  mcpServers: listOrNone(mcpServers),
  connectors: listOrNone(connectors),
});

/** The catalogue knows the skills by the names in the bundle, which may have been taken. */
function metadataOf(directories: string[], skillIds: string[], list: unknown): Record<string, KitSkill> {
  const catalogue = normalizeKitSkillMetadataList(list);
  const entries = skillIds.flatMap((id, index) => {
    const name = path.basename(directories[index]!);
    const known = catalogue.get(name) ?? catalogue.get(normalizeFolderName(name));
    return known?.name || known?.description ? [[id, { ...known, id }] as const] : [];
  });
  return Object.fromEntries(entries);
}

const normalizeFolderName = (name: string) =>
  name
    .replace(/[^A-Za-z0-9_.-]/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '') || 'skill';
