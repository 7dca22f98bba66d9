/*
 * Compares a marketplace entry with the installed record, for the cards and the details alike.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { compareVersions } from '@shared/skills/versions';

export type InstallStatus = 'not_installed' | 'installed' | 'update_available';

export function getInstallStatus({ version }: MarketplaceSkill, installed?: SkillRecord): InstallStatus {
  if (!installed) return 'not_installed';
  // An installed skill without a version counts as 0.0.0, so an entry at 1.0.0 is an update for
  // it. An entry without a version never is.
  return version && compareVersions(version, installed.version || '0.0.0') > 0 ? 'update_available' : 'installed';
}

/** "v1.0 → v1.1" for a newer version, else the version alone. */
export function describeVersion(entry: MarketplaceSkill, installed?: SkillRecord): string {
  if (!entry.version) return '';
  const isNewer = getInstallStatus(entry, installed) === 'update_available';
  // The assertion holds because update_available is returned only when there is an installed
  // record.
  return `${isNewer ? `v${installed!.version || '0.0.0'} → ` : ''}v${entry.version}`;
}
