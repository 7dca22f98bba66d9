/*
 * Draws a wrapping row of small badges for a sent message: the goal first, then the kits, then the
 * skills. They share one Badge, which cuts off long labels.
 */
import type { KitReference } from '@shared/kits/records';
import type { SkillRecord } from '@shared/skills/records';
import { t } from '@window/services/i18n';
import { getSkillName } from '@window/services/skills';
import { GoalIcon, KitsIcon } from '@window/widgets';
import { GraduationCap } from 'lucide-react';
import type { ReactNode } from 'react';

interface UserMessageCapabilityBadgesProps {
  isGoal: boolean;
  kits?: readonly KitReference[];
  skills: readonly SkillRecord[];
}

/** What a message was sent as, and with which kits and skills. */
export function UserMessageCapabilityBadges({ isGoal, kits = [], skills }: UserMessageCapabilityBadgesProps) {
  // An empty row would still take up its top margin.
  if (!isGoal && kits.length === 0 && skills.length === 0) return null;
  return (
    <div className="mt-1.5 flex max-w-[85%] flex-wrap justify-end gap-1.5">
      {isGoal && <Badge icon={<GoalIcon className="size-3" />}>{t('coworkGoal')}</Badge>}
      {kits.map(({ id, name, uri }) => (
        <Badge key={`kit:${id}`} icon={<KitsIcon className="size-3" />} tooltip={uri}>
          {name?.trim() || `@${id}`}
        </Badge>
      ))}
      {skills.map(skill => (
        <Badge
          key={`skill:${skill.id}`}
          icon={<GraduationCap aria-hidden="true" className="size-3" />}
          tooltip={skill.description}
        >
          {getSkillName(skill)}
        </Badge>
      ))}
    </div>
  );
}

/**
 * Without a tooltip the title attribute is left out. The icon stands outside the truncated span,
 * so only the label gets an ellipsis.
 */
function Badge({ icon, tooltip, children }: { icon: ReactNode; tooltip?: string; children: ReactNode }) {
  return (
    <span
      title={tooltip}
      className="flex max-w-60 items-center gap-1 rounded-full border px-2 text-small text-text-secondary"
    >
      {icon}
      <span className="truncate">{children}</span>
    </span>
  );
}
