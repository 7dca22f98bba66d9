import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';
import { readSkillDefinition } from '@shared/skills/definition';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import type { SkillRecord } from '@shared/skills/records';
import { buildSkillRoutingPrompt } from '@shared/skills/routingPrompt';
import { listSkillDirs } from './listSkillDirs';
import { loadSkillsDefaults, readSkillsConfig, type SkillDefaults } from './skillDefaults';

const SKILLS_STATE_KEY = 'skills_state';
const DEFAULT_ORDER = 999;
const COMPUTER_USE_SKILL_ID = 'computer-use';

export type SkillEnabledStateMap = Record<string, { enabled: boolean }>;

export interface SkillStoreDeps {
  getStore(): { get(key: string): unknown; set(key: string, value: unknown): void };
  userData: string;
  /** Directory of the skills that come with the program. May be missing. */
  bundledRoot: string;
  isComputerUseKitInstalled(): boolean;
}

interface SkillPlace {
  id: string;
  directory: string;
  enabled: boolean;
}

/** The installed skills. Reads them from the disk every time, because anybody may change them there. */
export class SkillStore {
  private pluginSkillIds: ReadonlySet<string> = new Set();

  constructor(private readonly deps: SkillStoreDeps) {}

  getSkillsRoot(): string {
    return path.join(this.deps.userData, 'SKILLs');
  }

  ensureSkillsRoot(): string {
    const root = this.getSkillsRoot();
    fs.mkdirSync(root, { recursive: true });
    return root;
  }

  /** The directory may be missing. */
  getBundledSkillsRoot(): string {
    return this.deps.bundledRoot;
  }

  listSkills(): SkillRecord[] {
    const defaults = loadSkillsDefaults(this.getSkillRoots());
    const builtIn = this.listBuiltInSkillIds();
    const orderOf = (skill: SkillRecord) => defaults.get(skill.id)?.order ?? DEFAULT_ORDER;
    return this.findSkills(defaults)
      .flatMap(place => parseSkillDir(place, builtIn.has(place.id) || this.pluginSkillIds.has(place.id)) ?? [])
      .sort((a, b) => orderOf(a) - orderOf(b) || a.name.localeCompare(b.name));
  }

  /** Returns only what the runtime needs, to avoid reading all skills after every change of the settings. */
  listSkillStates(): Pick<SkillRecord, 'id' | 'enabled'>[] {
    return this.findSkills(loadSkillsDefaults(this.getSkillRoots())).map(({ id, enabled }) => ({ id, enabled }));
  }

  /** Returns the directory of a listed skill. */
  resolveSkillDir(id: string): string {
    const skill = this.listSkills().find(each => each.id === id);
    if (!skill) throw new Error('Skill not found');
    return path.dirname(skill.skillPath);
  }

  /** Returns undefined if no skill is enabled. */
  buildAutoRoutingPrompt(): string | undefined {
    return buildSkillRoutingPrompt(this.listSkills().filter(({ enabled, prompt }) => enabled && prompt)) ?? undefined;
  }

  /** Also accepts unknown ids. The choice then applies when such a skill is installed. */
  setEnabled(id: string, enabled: boolean): void {
    this.saveSkillStateMap({ ...this.loadSkillStateMap(), [id]: { enabled } });
  }

  /** Enables skills. What is known of the others can be forgotten. */
  enableAll(ids: readonly string[], keepsOthers: boolean): void {
    const enabled = Object.fromEntries(ids.map(id => [id, { enabled: true }]));
    this.saveSkillStateMap({ ...(keepsOthers && this.loadSkillStateMap()), ...enabled });
  }

  /** Forgets whether the skill was enabled. */
  forgetState(id: string): void {
    const { [id]: _, ...others } = this.loadSkillStateMap();
    this.saveSkillStateMap(others);
  }

  /** Replaces the list of skills that come with plug-ins of the runtime. */
  setPluginSkillIds(ids: Iterable<string>): void {
    this.pluginSkillIds = new Set(ids);
  }

  getPluginSkillIds(): ReadonlySet<string> {
    return this.pluginSkillIds;
  }

  /** Whether the skill comes with the program or a plug-in, so that the user can't delete it. */
  isBuiltInSkillId(id: string): boolean {
    return this.pluginSkillIds.has(id) || this.listBuiltInSkillIds().has(id);
  }

  listBuiltInSkillIds(): Set<string> {
    const { bundledRoot } = this.deps;
    const declared = readSkillsConfig(bundledRoot);
    return new Set(
      declared ? Object.keys(declared) : listSkillDirs(bundledRoot).map(directory => path.basename(directory)),
    );
  }

  loadSkillStateMap(): SkillEnabledStateMap {
    const stored = this.deps.getStore().get(SKILLS_STATE_KEY);
    if (!Array.isArray(stored)) return isRecord(stored) ? (stored as SkillEnabledStateMap) : {};
    // Earlier versions stored whole records.
    const converted = Object.fromEntries(
      stored.filter(isRecord).map(({ id, enabled }) => [id, { enabled: enabled === true }]),
    );
    this.saveSkillStateMap(converted);
    return converted;
  }

  /** Returns the user's directory, then the program's if it exists. */
  getSkillRoots(): string[] {
    const roots = [this.ensureSkillsRoot(), this.deps.bundledRoot];
    return [...new Set(roots)].filter(root => fs.existsSync(root));
  }

  private saveSkillStateMap(states: SkillEnabledStateMap): void {
    this.deps.getStore().set(SKILLS_STATE_KEY, states);
  }

  /** The user's skills replace the program's with the same id. */
  private findSkills(defaults: SkillDefaults): SkillPlace[] {
    const states = this.loadSkillStateMap();
    const hidden = this.deps.isComputerUseKitInstalled() ? undefined : COMPUTER_USE_SKILL_ID;
    const places = new Map<string, SkillPlace>();
    for (const directory of this.getSkillRoots().toReversed().flatMap(listSkillDirs)) {
      const id = path.basename(directory);
      if (id === hidden) continue;
      places.set(id, { id, directory, enabled: states[id]?.enabled ?? defaults.get(id)?.enabled ?? true });
    }
    return [...places.values()];
  }
}

function parseSkillDir({ id, directory, enabled }: SkillPlace, isBuiltIn: boolean): SkillRecord | undefined {
  const skillPath = path.join(directory, SKILL_FILE_NAME);
  try {
    const definition = readSkillDefinition(fs.readFileSync(skillPath, 'utf8'), id);
    return { id, ...definition, enabled, isBuiltIn, updatedAt: fs.statSync(skillPath).mtimeMs, skillPath };
  } catch (error) {
    console.warn('[skills] Failed to parse skill:', directory, error);
    return undefined;
  }
}
