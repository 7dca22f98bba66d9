import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';

export interface SkillDefaultsEntry {
  enabled?: boolean;
  /** Position in lists, lowest first. */
  order?: number;
}

export type SkillDefaults = Map<string, SkillDefaultsEntry>;

/** Reads the settings of a skills directory. Returns undefined without a valid file. */
export function readSkillsConfig(root: string): Record<string, SkillDefaultsEntry> | undefined {
  const file = path.join(root, 'skills.config.json');
  if (!fs.existsSync(file)) return undefined;
  try {
    const config: unknown = JSON.parse(fs.readFileSync(file, 'utf8'));
    const defaults = isRecord(config) ? config.defaults : undefined;
    return isRecord(defaults) ? (defaults as Record<string, SkillDefaultsEntry>) : undefined;
  } catch (error) {
    console.warn('[skills] Failed to load skills config:', file, error);
    return undefined;
  }
}

/** Merges the settings of all directories. Earlier ones take precedence. */
export function loadSkillsDefaults(roots: string[]): SkillDefaults {
  const merged: SkillDefaults = new Map();
  for (const root of roots.toReversed()) {
    for (const [id, entry] of Object.entries(readSkillsConfig(root) ?? {})) {
      merged.set(id, { ...merged.get(id), ...entry });
    }
  }
  return merged;
}
