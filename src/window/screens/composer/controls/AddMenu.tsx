import { t } from '@window/services/i18n';
import { Menu, MenuItem, MenuToggle, PaperClipIcon, PlanModeIcon, PromptAddIcon } from '@window/widgets';
import type { RefObject } from 'react';

interface AddMenuProps {
  /** Receives the focus when the menu closes. */
  field: RefObject<HTMLElement | null>;
  canAddFiles: boolean;
  onAddFile(): void;
  isPlanning: boolean;
  canPlan: boolean;
  onTogglePlanMode(): void;
}

export function AddMenu({ field, canAddFiles, onAddFile, isPlanning, canPlan, onTogglePlanMode }: AddMenuProps) {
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
