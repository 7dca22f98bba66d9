import { t } from '@window/services/i18n';
import { getSkillName, toggleActiveSkill, useActiveSkills } from '@window/services/skills';
import { GraduationCap } from 'lucide-react';
import { ModeChip } from '../controls/ModeChips';

/** The skills that are chosen for the next turn. A click removes one. */
export function ActiveSkillBadge({ draftKey }: { draftKey: string }) {
  return useActiveSkills(draftKey).map(skill => (
    <ModeChip
      key={skill.id}
      icon={<GraduationCap size={15} className="shrink-0" />}
      closeLabel={t('clearSkill', { name: getSkillName(skill) })}
      onClose={() => toggleActiveSkill(draftKey, skill.id)}
    >
      {getSkillName(skill)}
    </ModeChip>
  ));
}
