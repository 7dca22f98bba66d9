import { t } from '@window/services/i18n';
import { toggleActiveSkill, useActiveSkills } from '@window/services/skills';
import { GraduationCap } from 'lucide-react';
import { ModeChip } from '../controls/ModeChips';

/** The skills that are chosen for the next turn. A click removes one. */
export function ActiveSkillBadge({ draftKey }: { draftKey: string }) {
  return useActiveSkills(draftKey).map(({ id, name }) => (
    <ModeChip
      key={id}
      icon={<GraduationCap size={15} className="shrink-0" />}
      closeLabel={t('clearSkill', { name })}
      onClose={() => toggleActiveSkill(draftKey, id)}
    >
      {name}
    </ModeChip>
  ));
}
