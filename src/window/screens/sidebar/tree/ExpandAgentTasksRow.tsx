import { t } from '@window/services/i18n';

interface ExpandAgentTasksRowProps {
  isLoading: boolean;
  label: string;
  onClick(): void;
  secondaryLabel?: string;
  onSecondaryClick?(): void;
}

const LOOK =
  'h-7 rounded-md px-2 text-small text-text-muted transition-colors hover:bg-surface-hover hover:text-foreground aria-disabled:pointer-events-none';

/** Below an agent's tasks: the way to more of them, and back. */
export function ExpandAgentTasksRow({
  isLoading,
  label,
  onClick,
  secondaryLabel,
  onSecondaryClick,
}: ExpandAgentTasksRowProps) {
  return (
    <div className="flex gap-1 pl-6">
      {/* Not `disabled`: the focus stays for the next press. */}
      <button type="button" aria-disabled={isLoading} onClick={isLoading ? undefined : onClick} className={LOOK}>
        {isLoading ? t('loading') : label}
      </button>
      {secondaryLabel && onSecondaryClick && (
        <button type="button" onClick={onSecondaryClick} className={LOOK}>
          {secondaryLabel}
        </button>
      )}
    </div>
  );
}
