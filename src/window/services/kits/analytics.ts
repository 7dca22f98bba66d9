/*
 * Reports what users do with kits, as one flat analytics event for each action. The fields are
 * derived from the marketplace entry and, if there is one, the installed record, and the caller's
 * extra fields are laid over them.
 */
import type { InstalledKitRecord, MarketplaceKit } from '@shared/kits/records';
import { reportAnalytics } from '../analytics';
import { resolveLocalizedText } from '../i18n';
import { log } from '../log';

type Fields = Record<string, string | number | boolean | undefined>;

function getKitAnalyticsParams(kit: MarketplaceKit, installed?: InstalledKitRecord): Fields {
  const { id, name, version, skills, mcpServers = [], connectors = [], tryAsking = [] } = kit;
  const list = skills?.list ?? [];
  const installedVersion = installed?.version;
  // Versions are compared for difference, not order: 1.2 installed and 1.3 listed is an update. If
  // either is missing, there is none.
  const hasUpdate = !!version && !!installedVersion && version !== installedVersion;
  // Skills without a name are left out of `skillNames` but not of `skillIds`, so the two lists
  // need not match by position.
  return {
    kitId: id,
    kitName: name && resolveLocalizedText(name),
    kitSource: installed ? 'installed' : 'crubelai-kits',
    isInstalled: !!installed,
    version,
    installedVersion,
    hasUpdate,
    currentVersion: hasUpdate ? version : undefined,
    skillCount: list.length,
    skillIds: list.map(skill => skill.id).join(','),
    skillNames: list.flatMap(skill => (skill.name ? resolveLocalizedText(skill.name) : [])).join(','),
    mcpServerCount: mcpServers.length,
    connectorCount: connectors.length,
    hasTryAsking: tryAsking.length > 0,
  };
}

export function reportKitAction(
  actionType: string,
  kit: MarketplaceKit,
  installed?: InstalledKitRecord,
  extra: Fields = {},
): void {
  log('debug', 'Kits', `reporting analytics action ${actionType}`);
  reportAnalytics({
    action: 'vudizizad_expert_kit_action',
    actionType,
    source: 'kits_manager',
    ...getKitAnalyticsParams(kit, installed),
    ...extra,
  });
}
