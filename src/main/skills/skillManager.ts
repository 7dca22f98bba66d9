import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';
import { readSkillDefinition } from '@shared/skills/definition';
import type { SkillRecord } from '@shared/skills/records';
import { loadSkillsDefaults, readSkillsConfig, type SkillDefaults } from './skillDefaults';

const SKILLS_STATE_KEY = 'skills_state';
const DEFAULT_ORDER = 999;
const COMPUTER_USE_SKILL_ID = 'computer-use';

export type SkillEnabledStateMap = Record<string, { enabled: boolean }>;

export interface SkillManagerDeps {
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

/** Manages the installed skills. Reads them from the disk every time. */
export class SkillManager {
  constructor(private readonly deps: SkillManagerDeps) {}

  getSkillsRoot(): string {
    return path.join(this.deps.userData, 'SKILLs');
  }

  ensureSkillsRoot(): string {
    const root = this.getSkillsRoot();
    fs.mkdirSync(root, { recursive: true });
    return root;
  }

  listSkills(): SkillRecord[] {
    const defaults = loadSkillsDefaults(this.getSkillRoots());
    const builtIn = this.listBuiltInSkillIds();
    const orderOf = (skill: SkillRecord) => defaults.get(skill.id)?.order ?? DEFAULT_ORDER;
    return this.findSkills(defaults)
      .flatMap(place => parseSkillDir(place, builtIn.has(place.id)) ?? [])
      .sort((a, b) => orderOf(a) - orderOf(b) || a.name.localeCompare(b.name));
  }

  /** Returns only what the runtime needs, to avoid reading all skills after every change of the settings. */
  listSkillStates(): Pick<SkillRecord, 'id' | 'enabled'>[] {
    return this.findSkills(loadSkillsDefaults(this.getSkillRoots())).map(({ id, enabled }) => ({ id, enabled }));
  }

  /** Also accepts unknown ids. The choice then applies when such a skill is installed. */
  setSkillEnabled(id: string, enabled: boolean): SkillRecord[] {
    this.deps.getStore().set(SKILLS_STATE_KEY, { ...this.loadSkillStateMap(), [id]: { enabled } });
    return this.listSkills();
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
    this.deps.getStore().set(SKILLS_STATE_KEY, converted);
    return converted;
  }

  private getSkillRoots(): string[] {
    const roots = [this.ensureSkillsRoot(), this.deps.bundledRoot];
    return [...new Set(roots)].filter(root => fs.existsSync(root));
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
  const skillPath = path.join(directory, 'SKILL.md');
  try {
    const definition = readSkillDefinition(fs.readFileSync(skillPath, 'utf8'), id);
    return { id, ...definition, enabled, isBuiltIn, updatedAt: fs.statSync(skillPath).mtimeMs, skillPath };
  } catch (error) {
    console.warn('[skills] Failed to parse skill:', directory, error);
    return undefined;
  }
}

const hasDefinition = (directory: string) => fs.existsSync(path.join(directory, 'SKILL.md'));

/**
 * Returns the skill folders in a directory and follows links. If the directory itself is a skill, it contains no
 * others.
 */
function listSkillDirs(root: string): string[] {
  if (hasDefinition(root)) return [root];
  let names: string[];
  try {
    names = fs.readdirSync(root);
  } catch {
    return [];
  }
  return names.map(name => path.join(root, name)).filter(hasDefinition);
}
