import { X } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { classNames } from '../classNames';
import { IconButton } from '../controls/IconButton';
import { FLOATING_PANEL } from '../floating/looks';

interface UnfoldingBadgeProps {
  ref?: Ref<HTMLDivElement>;
  icon: ReactNode;
  /** How many things there are. */
  label: string;
  isOpen: boolean;
  onOpenChange(isOpen: boolean): void;
  clearLabel: string;
  /** Without it there is no button to remove the things. */
  onClear?(): void;
  clearClassName?: string;
  /** The edge of the badge that the panel keeps to. */
  align: 'left' | 'right';
  /** A CSS length. */
  panelWidth: string;
  /** The list of things. */
  children: ReactNode;
}

/** Counts what goes with a message besides its text, and unfolds it into a list. */
export function UnfoldingBadge(props: UnfoldingBadgeProps) {
  const { ref, icon, label, isOpen, onOpenChange, clearLabel, onClear, clearClassName, align } = props;
  return (
    <div ref={ref} className="group/badge relative inline-flex max-w-full">
      <div className="flex h-7 items-center rounded-full border bg-surface-raised text-small text-text-secondary">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => onOpenChange(!isOpen)}
          className="flex h-full items-center gap-1.5 rounded-full px-2.5 hover:text-foreground"
        >
          {icon}
          {label}
        </button>
        {onClear && (
          <IconButton
            label={clearLabel}
            size="small"
            onClick={onClear}
            className={classNames('-ml-1.5 rounded-full', clearClassName)}
          >
            <X size={12} />
          </IconButton>
        )}
      </div>
      {isOpen && (
        <div
          className={classNames(FLOATING_PANEL, 'absolute bottom-full mb-1', align === 'left' ? 'left-0' : 'right-0')}
          style={{ width: props.panelWidth }}
        >
          {props.children}
        </div>
      )}
    </div>
  );
}
