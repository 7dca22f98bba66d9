/*
 * Turns an untyped entry of the kit store into a MarketplaceKit. readKit requires an id and checks
 * the fields it names one by one, with readSkills doing the same for the nested skills. Fields it
 * doesn't name, such as the connectors, are copied as they came.
 */
import { isRecord } from '@shared/json';
import type { KitSkill, MarketplaceKit } from '@shared/kits/records';
import type { LocalizedText } from '@shared/localizedText';

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

/**
 * A plain string stays a string. A record always gets both languages, with an empty text for one
 * that is missing or has the wrong type.
 */
function localizedTextOf(value: unknown): LocalizedText | undefined {
  if (!isRecord(value)) return textOf(value);
  return { en: textOf(value.en) ?? '', zh: textOf(value.zh) ?? '' };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Reads an entry of the store. What has the wrong type is left out, because the window would fail to show it. */
export function readKit(value: unknown): MarketplaceKit | undefined {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id) return undefined;
  const { id, name, description, icon, author, version, tryAsking, skills } = value;
  return {
    ...value,
    id,
    name: localizedTextOf(name),
    description: localizedTextOf(description),
    icon: textOf(icon),
    author: textOf(author),
    version: textOf(version),
    tryAsking: listOf(tryAsking).flatMap(text => localizedTextOf(text) ?? []),
    skills: isRecord(skills) ? { ...skills, bundle: textOf(skills.bundle), list: readSkills(skills.list) } : undefined,
  };
}

/**
 * Undefined means that there was no list, while an empty list may also mean that no entry was
 * usable. Unlike a kit, a skill may have an empty id.
 */
const readSkills = (list: unknown): KitSkill[] | undefined =>
  Array.isArray(list)
    ? list.flatMap(skill => {
        if (!isRecord(skill) || typeof skill.id !== 'string') return [];
        return { id: skill.id, name: localizedTextOf(skill.name), description: localizedTextOf(skill.description) };
      })
    : undefined;
