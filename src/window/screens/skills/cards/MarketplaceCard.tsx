/*
 * Shows a marketplace entry as a card, with its install state and action beside the name. The
 * layout comes from SkillCard and the choice of action from InstallControl.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { resolveLocalizedText } from '@window/services/i18n';
import { describeVersion } from '../marketplace/installStatus';
import { InstallControl, type InstallControlProps } from './InstallControl';
import { SkillCard } from './SkillCard';

interface MarketplaceCardProps extends InstallControlProps {
  entry: MarketplaceSkill;
  installed?: SkillRecord;
  onOpen(): void;
}

export function MarketplaceCard({ onOpen, ...control }: MarketplaceCardProps) {
  // Read from control, not taken out of it, because InstallControl needs both as well. An entry
  // without a version yields an empty fact, which SkillCard drops.
  const { entry, installed } = control;
  return (
    <SkillCard
      name={entry.name}
      description={resolveLocalizedText(entry.description)}
      facts={[entry.source?.from, describeVersion(entry, installed)]}
      onOpen={onOpen}
      actions={<InstallControl {...control} />}
    />
  );
}
