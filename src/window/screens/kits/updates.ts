import type { InstalledKits, MarketplaceKit } from '@shared/kits/records';
import { compareVersions } from '@shared/skills/versions';

/** Returns both versions if the catalogue has a newer one than is installed. */
export function getKitUpdateInfo({ id, version }: MarketplaceKit, installedKits: InstalledKits) {
  const installed = installedKits[id];
  if (!installed || !version) return undefined;
  const installedVersion = installed.version || '0.0.0';
  return compareVersions(version, installedVersion) > 0 ? { installedVersion, currentVersion: version } : undefined;
}
