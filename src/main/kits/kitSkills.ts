import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';
import type { KitSkill } from '@shared/kits/records';
import type { LocalizedText } from '@shared/localizedText';
import { SKILL_FILE_NAME } from '@shared/skills/folders';

/** Finds the skills in an unpacked bundle. May return none. */
export function collectSkillDirs(extracted: string): string[] {
  const folders = subdirectories(extracted);
  const root = folders.length === 1 ? folders[0]! : extracted;
  if (isSkill(root)) return [root];
  const named = ['skills', 'SKILLs'].map(name => listSkillDirs(path.join(root, name)));
  return named.find(found => found.length > 0) ?? listSkillDirs(root);
}

const isSkill = (directory: string) => fs.existsSync(path.join(directory, SKILL_FILE_NAME));
const listSkillDirs = (directory: string) => subdirectories(directory).filter(isSkill);

function subdirectories(directory: string): string[] {
  if (!fs.existsSync(directory)) return [];
  return fs
    .readdirSync(directory, { withFileTypes: true })
    .filter(entry => entry.isDirectory())
    .map(({ name }) => path.join(directory, name))
    .sort((a, b) => a.localeCompare(b));
}

/** Returns the names and descriptions of a catalogue by the ids of the skills. It comes from outside. */
export function normalizeKitSkillMetadataList(list: unknown): Map<string, KitSkill> {
  const skills = new Map<string, KitSkill>();
  for (const item of Array.isArray(list) ? list : []) {
    const id = isRecord(item) && typeof item.id === 'string' ? item.id.trim() : '';
    if (!id) continue;
    const name = normalizeLocalizedText(item.name);
    const description = normalizeLocalizedText(item.description);
    skills.set(id, { id, ...(name && { name }), ...(description && { description }) });
  }
  return skills;
}

function normalizeLocalizedText(text: unknown): LocalizedText | undefined {
  if (typeof text === 'string') return text.trim() || undefined;
  if (!isRecord(text)) return undefined;
  const [en, zh] = [text.en, text.zh].map(side => (typeof side === 'string' ? side.trim() : ''));
  return en || zh ? { en: (en || zh)!, zh: (zh || en)! } : undefined;
}
