/*
 * Shows the chosen folder on a button that opens a folder popover, with a second button to clear
 * it. The path belongs to the caller, and both picking and clearing go through onChange, where an
 * empty string means none. Only whether the popover is open is kept here.
 */
import { readHomeFolders } from '@window/services/homeFolders';
import { t } from '@window/services/i18n';
import { classNames, FolderSelectorPopover, IconButton } from '@window/widgets';
import { Folder, X } from 'lucide-react';
import { useRef, useState } from 'react';

interface AgentWorkingDirectoryFieldProps {
  /** Empty for none. */
  value: string;
  onChange(path: string): void;
}

/** The folder in which the agent's tasks begin. */
export function AgentWorkingDirectoryField({ value, onChange }: AgentWorkingDirectoryFieldProps) {
  // The popover is anchored to this button and returns the focus to it, and clearing puts the
  // focus here too.
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Spaces alone count as no folder: the placeholder text is shown, without a tooltip or a clear
  // button.
  const hasFolder = value.trim() !== '';
  const label = t('agentDefaultWorkingDirectory');
  const path = hasFolder ? value : t('noFolderSelected');
  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-medium">{label}</span>
      <div className="flex items-center gap-1">
        <button
          ref={button}
          type="button"
          title={hasFolder ? value : undefined}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          aria-label={t('labelled', { label, value: path })}
          onClick={() => setIsOpen(!isOpen)}
          className={classNames(
            'flex h-8 min-w-0 items-center gap-2 rounded-lg border bg-surface px-3 transition-colors hover:bg-surface-hover',
            !hasFolder && 'text-text-secondary',
          )}
        >
          <Folder size={15} />
          {/* A long path keeps its end, where folders differ. */}
          <span dir="rtl" className="min-w-0 truncate">
            <bdi>{path}</bdi>
          </span>
        </button>
        {hasFolder && (
          <IconButton
            label={t('clear')}
            size="small"
            onClick={() => {
              onChange('');
              // The clear button vanishes once the value is empty, and the focus would be lost
              // with it. The folder button is always rendered, so it can take the focus over.
              button.current?.focus();
            }}
          >
            <X size={14} />
          </IconButton>
        )}
      </div>
      <p className="text-small text-text-muted">{t('agentDefaultWorkingDirectoryHint')}</p>
      <FolderSelectorPopover
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        onSelectFolder={onChange}
        anchorRef={button}
        returnFocusTo={button}
        recentFolders={readHomeFolders().recent}
      />
    </div>
  );
}
