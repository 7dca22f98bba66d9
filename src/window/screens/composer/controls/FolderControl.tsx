/*
 * Shows the working folder in the composer, in two forms on one shared button. Before a task
 * begins, the button opens a panel, and the choice is saved for the current agent outside the
 * store. For an open task, it opens the session's folder instead and changes nothing.
 */
import { getCompactFolderName } from '@window/services/folderNames';
import { readHomeFolders, resolveHomeFolder, withChosenFolder, writeHomeFolders } from '@window/services/homeFolders';
import { t } from '@window/services/i18n';
import { openLocalPathWithToast } from '@window/services/localFileActions';
import { useAppSelector } from '@window/state/store';
import { classNames, FolderSelectorPopover } from '@window/widgets';
import { COMPOSER_CONTROL } from '@window/widgets/composer/look';
import { ChevronDown, Folder } from 'lucide-react';
import { type ComponentProps, type RefObject, useRef, useState } from 'react';

interface HomeFolderControlProps {
  field: RefObject<HTMLElement | null>;
  disabled: boolean;
}

/** Chooses the folder for the next task. */
export function HomeFolderControl({ field, disabled }: HomeFolderControlProps) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const agentId = useAppSelector(({ agent }) => agent.currentAgentId);
  // The inline selector is a new function on each render, so it runs again when the component
  // draws, even if the store hasn't changed. That is how a newly saved folder gets here.
  const folder = useAppSelector(state => resolveHomeFolder(state));
  // The panel closes before a folder is chosen, so the choice itself has to draw again.
  const [, setChosen] = useState('');

  const choose = (path: string) => {
    // Saving comes before the state change, because the render that follows reads the folder back
    // from what was saved. Starting from the stored value keeps a choice from working on an
    // outdated copy.
    writeHomeFolders(withChosenFolder(readHomeFolders(), agentId, path));
    setChosen(path);
  };
  return (
    <>
      <FolderButton
        ref={anchor}
        folder={folder}
        disabled={disabled}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-label={t('labelled', { label: t('workingFolder'), value: folder || t('noFolderSelected') })}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronDown size={12} className="shrink-0" />
      </FolderButton>
      <FolderSelectorPopover
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        onSelectFolder={choose}
        anchorRef={anchor}
        returnFocusTo={field}
        recentFolders={readHomeFolders().recent}
      />
    </>
  );
}

/** Where the open task works. It cannot move any more. */
export function TaskFolderControl() {
  // Without an open session or a folder this is an empty string, which disables the button, so the
  // click handler doesn't run with an empty path.
  const folder = useAppSelector(({ cowork }) => cowork.currentSession?.cwd ?? '');
  return (
    <FolderButton
      folder={folder}
      disabled={!folder}
      aria-label={t('coworkOpenFolder')}
      onClick={() => openLocalPathWithToast(folder)}
    />
  );
}

/**
 * The remaining props are spread after the title and class, so a caller that passes its own
 * replaces these. The ref is among them, which lets the panel be placed at the button. The tooltip
 * holds the full path, as the visible name is shortened, and hidden where space is tight.
 */
function FolderButton({ folder, children, ...rest }: { folder: string } & ComponentProps<'button'>) {
  return (
    <button
      type="button"
      title={folder || t('noFolderSelected')}
      className={classNames(COMPOSER_CONTROL, 'h-8 shrink-0 text-text-secondary')}
      {...rest}
    >
      <Folder size={15} className="shrink-0" />
      <span className="max-w-32 truncate @max-sm:hidden">{getCompactFolderName(folder) || t('noFolderSelected')}</span>
      {children}
    </button>
  );
}
