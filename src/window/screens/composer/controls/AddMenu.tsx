/*
 * Draws the composer's add button and its menu for files, skills, the goal and plan mode. It keeps
 * no state: the parent says what is possible and what is on, and is told of each choice through a
 * callback. The skills panel is the exception, as it gets the draft key instead of a callback.
 */
import { t } from '@window/services/i18n';
import {
  GoalIcon,
  Menu,
  MenuItem,
  MenuToggle,
  PaperClipIcon,
  PlanModeIcon,
  PromptAddIcon,
  Submenu,
} from '@window/widgets';
import { GraduationCap } from 'lucide-react';
import type { RefObject } from 'react';
import { SkillsPopover } from '../skills/SkillsPopover';

interface AddMenuProps {
  draftKey: string;
  /** Receives the focus when the menu closes. */
  field: RefObject<HTMLElement | null>;
  /**
   * When false, the entry is disabled but stays in the menu, as with the goal and plan mode.
   */
  canAddFiles: boolean;
  onAddFile(): void;
  /** The present one, which can be edited. */
  objective?: string;
  /**
   * Doesn't affect the hint: a present objective is shown even while it can't be changed.
   */
  canSetGoal: boolean;
  onSetGoal(): void;
  isPlanning: boolean;
  canPlan: boolean;
  /**
   * Gets no value, so the parent has to flip isPlanning itself.
   */
  onTogglePlanMode(): void;
}

export function AddMenu({
  draftKey,
  field,
  canAddFiles,
  onAddFile,
  objective,
  canSetGoal,
  onSetGoal,
  isPlanning,
  canPlan,
  onTogglePlanMode,
}: AddMenuProps) {
  // The trigger shows just an icon, so its name comes from the label and the title.
  return (
    <Menu
      label={t('add')}
      returnFocusTo={field}
      trigger={
        <button
          type="button"
          aria-label={t('add')}
          title={t('add')}
          className="inline-flex size-8 shrink-0 items-center justify-center rounded-lg text-text-secondary transition-colors hover:bg-surface-hover hover:text-foreground aria-expanded:bg-surface-hover"
        >
          <PromptAddIcon className="size-5" />
        </button>
      }
    >
      <MenuItem icon={<PaperClipIcon className="size-4" />} disabled={!canAddFiles} onSelect={onAddFile}>
        {t('coworkAddFile')}
      </MenuItem>
      <Submenu icon={<GraduationCap size={16} />} label={t('useSkill')}>
        <SkillsPopover draftKey={draftKey} />
      </Submenu>
      <MenuItem
        icon={<GoalIcon className="size-4" />}
        disabled={!canSetGoal}
        hint={objective && <span className="block max-w-40 truncate">{objective}</span>}
        onSelect={onSetGoal}
      >
        {t('coworkGoal')}
      </MenuItem>
      <MenuToggle
        icon={<PlanModeIcon className="size-4" />}
        isOn={isPlanning}
        disabled={!canPlan}
        onChange={onTogglePlanMode}
      >
        {t('coworkPlanMode')}
      </MenuToggle>
    </Menu>
  );
}
