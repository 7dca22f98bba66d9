/*
 * Shows an installed skill as a card with a switch and, where they apply, buttons to delete and
 * upgrade it. It holds no state and reports every action to its owner. The marketplace entry
 * serves only to find out whether a newer version exists; the facts shown come from the installed
 * record.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { getLanguage, t } from '@window/services/i18n';
import { getSkillName } from '@window/services/skills';
import { Button, IconButton, Switch } from '@window/widgets';
import { Trash2 } from 'lucide-react';
import { getInstallStatus } from '../marketplace/installStatus';
import { SkillCard } from './SkillCard';

interface InstalledCardProps {
  skill: SkillRecord;
  description: string;
  /** Its entry in the marketplace, if it has one. */
  entry?: MarketplaceSkill;
  /**
   * Makes the upgrade button aria-disabled, which leaves it focusable.
   */
  isUpgrading: boolean;
  onOpen(): void;
  onToggle(): void;
  onDelete(): void;
  onUpgrade(entry: MarketplaceSkill): void;
}

/**
 * What remains in rest, the description and onOpen, goes to SkillCard unchanged. With version
 * 1.0.0 installed and 1.1.0 in the entry the upgrade button appears; with equal versions or no
 * entry it does not.
 */
export function InstalledCard({
  skill,
  entry,
  isUpgrading,
  onToggle,
  onDelete,
  onUpgrade,
  ...rest
}: InstalledCardProps) {
  const name = getSkillName(skill);
  // Built-in skills get no delete button, but can still be switched off.
  const { enabled, isOfficial, isBuiltIn, version, updatedAt } = skill;
  return (
    <SkillCard
      {...rest}
      name={name}
      facts={[isOfficial && t('official'), version && `v${version}`, formatDay(updatedAt)]}
      actions={
        <>
          {!isBuiltIn && (
            <IconButton label={t('deleteSkill')} size="small" onClick={onDelete}>
              <Trash2 size={15} />
            </IconButton>
          )}
          <Switch label={t('skillEnable', { name })} checked={enabled} onChange={onToggle} />
        </>
      }
      footerAction={
        entry &&
        getInstallStatus(entry, skill) === 'update_available' && (
          <Button size="small" aria-disabled={isUpgrading} onClick={() => onUpgrade(entry)}>
            {t('skillUpgrade')}
          </Button>
        )
      }
    />
  );
}

/**
 * Takes milliseconds since the epoch and gives the day in the window's language, without the year.
 */
export const formatDay = (time: number) =>
  new Intl.DateTimeFormat(getLanguage(), { month: 'short', day: 'numeric' }).format(time);
