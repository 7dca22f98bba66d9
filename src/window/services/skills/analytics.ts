/*
 * Builds the fields of skill events and passes them to the general analytics. Both parameter
 * builders take an installed skill and a catalogue entry, but each reads id and name from its own
 * side, while the version fields are shared.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { type AnalyticsEvent, reportAnalytics } from '../analytics';
import { log } from '../log';

export type SkillActionFields = Omit<AnalyticsEvent, 'action'>;

export function getSkillSource({ isBuiltIn, isOfficial }: SkillRecord): string {
  // Decides before the official flag, so a skill with both flags is reported as built_in.
  if (isBuiltIn) return 'built_in';
  return isOfficial ? 'official' : 'custom';
}

/**
 * Without both versions `hasUpdate` is false. Otherwise it compares them as plain text.
 */
const versionFields = (skill?: SkillRecord, entry?: MarketplaceSkill): SkillActionFields => ({
  version: skill?.version,
  marketplaceVersion: entry?.version,
  hasUpdate: !!skill?.version && !!entry?.version && skill.version !== entry.version,
  tags: entry?.tags.filter(Boolean).join(','),
});

export const getInstalledSkillAnalyticsParams = (skill: SkillRecord, entry?: MarketplaceSkill): SkillActionFields => ({
  ...versionFields(skill, entry),
  skillId: skill.id,
  skillName: skill.name,
  skillSource: getSkillSource(skill),
  isBuiltIn: skill.isBuiltIn,
  isOfficial: skill.isOfficial,
});

export const getMarketplaceSkillAnalyticsParams = (
  entry: MarketplaceSkill,
  skill?: SkillRecord,
): SkillActionFields => ({
  ...versionFields(skill, entry),
  skillId: entry.id,
  skillName: entry.name,
  skillSource: 'marketplace',
  sourceType: 'marketplace',
});

export function reportSkillAction(actionType: string, fields: SkillActionFields = {}): void {
  log('debug', 'Skills', `reporting analytics action ${actionType}`);
  // `fields` comes last, so a caller may replace `source`. The type keeps `action` out of it.
  reportAnalytics({ action: 'vudizizad_skill_action', actionType, source: 'skills_manager', ...fields });
}
