import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { t } from '@window/services/i18n';
import { Button, Spinner } from '@window/widgets';
import { Check, Download } from 'lucide-react';
import { describeVersion, getInstallStatus } from '../marketplace/installStatus';

export interface InstallControlProps {
  entry: MarketplaceSkill;
  installed?: SkillRecord;
  /** Id of the entry that is being installed. Only one is at a time. */
  installingId?: string;
  /** Id of the entry that is being updated. The others wait until all updates are through. */
  upgradingId?: string;
  onInstall(): void;
  onUpgrade(): void;
  /** For the details: over the whole width, and with both versions. */
  isWide?: boolean;
}

/** What can be done with a skill of the marketplace, or that it is there already. */
export function InstallControl(props: InstallControlProps) {
  const { entry, installed, installingId, upgradingId, onInstall, onUpgrade, isWide } = props;
  const look = isWide ? ({ look: 'primary', className: 'w-full' } as const) : ({ size: 'small' } as const);
  const status = getInstallStatus(entry, installed);
  if (status === 'installed') {
    return (
      <span className="flex items-center gap-1 text-small text-success">
        <Check size={14} />
        {t('skillAlreadyInstalled')}
      </span>
    );
  }
  // Never disabled: the focus would be lost with it.
  if (status === 'update_available') {
    return (
      <Button
        {...look}
        aria-disabled={!!upgradingId}
        icon={upgradingId === entry.id && <Spinner />}
        onClick={onUpgrade}
      >
        {t('skillUpgrade')}
        {isWide && ` ${describeVersion(entry, installed)}`}
      </Button>
    );
  }
  const isInstalling = installingId === entry.id;
  return (
    <Button
      {...look}
      aria-disabled={!!installingId}
      icon={isInstalling ? <Spinner /> : <Download size={14} />}
      onClick={onInstall}
    >
      {t(isInstalling ? 'skillInstalling' : 'skillInstall')}
    </Button>
  );
}
