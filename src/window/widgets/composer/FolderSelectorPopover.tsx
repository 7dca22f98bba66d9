/*
 * A panel for choosing the working folder, either from those used before or through the system's
 * folder dialog. The owner holds the open state and hears of a choice through `onSelectFolder`;
 * nothing is stored here. Both ways close the panel first and then report the path. A folder from
 * the dialog is also checked for being a whole drive, and failures there end in a toast.
 */
import { errorText } from '@shared/errorText';
import { getCompactFolderName } from '@window/services/folderNames';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { Folder, FolderPlus } from 'lucide-react';
import { Popover } from 'radix-ui';
import type { RefObject } from 'react';
import { classNames } from '../classNames';
import { FLOATING_PANEL } from '../floating/looks';

interface FolderSelectorPopoverProps {
  /**
   * Owned by the caller: the panel only asks to be closed and stays open until this turns false.
   */
  isOpen: boolean;
  onClose(): void;
  onSelectFolder(path: string): void;
  /** The element that the panel hangs from. */
  anchorRef: RefObject<HTMLElement | null>;
  /** Receives the focus when the panel closes. */
  returnFocusTo: RefObject<HTMLElement | null>;
  /**
   * The preferred side. Radix moves the panel to the opposite one when there is not enough room.
   */
  placement?: 'top' | 'bottom';
  /** Folders used before, the latest first. */
  recentFolders?: string[];
}

const ROW =
  'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left outline-none hover:bg-surface-hover focus-visible:bg-surface-hover';

/** A whole drive is no place to work in. */
export const isWindowsDriveRoot = (path: string) => /^[a-z]:[\\/]?$/i.test(path.trim());

/**
 * Recent paths are set from right to left so that a long one is cut at its beginning and its last
 * folders stay readable; `<bdi>` keeps the characters of the path itself in order. The paths serve
 * as React keys, so the list should not hold one twice.
 */
export function FolderSelectorPopover(props: FolderSelectorPopoverProps) {
  const { isOpen, onClose, onSelectFolder, anchorRef, returnFocusTo, placement = 'bottom', recentFolders = [] } = props;

  const handleAddFolder = async () => {
    // Closes before the dialog is awaited, so the panel does not stay open behind it.
    onClose();
    try {
      const answer = await window.desktopBridge.dialog.selectDirectory();
      // An answer without success or without a path, as after cancelling, ends here without a
      // message.
      if (!answer.success || !answer.path) return;
      // `D:`, `D:\` and `d:/` are refused with a toast, while `D:\work` is passed on.
      if (isWindowsDriveRoot(answer.path)) showErrorToast(t('folderDriveRootNotAllowed'));
      else onSelectFolder(answer.path);
    } catch (error) {
      // Also catches what `onSelectFolder` throws, since it is called inside the same `try`.
      console.error('Failed to select directory:', error);
      showErrorToast(errorText(error));
    }
  };

  return (
    <Popover.Root open={isOpen} onOpenChange={open => !open && onClose()}>
      <Popover.Anchor virtualRef={anchorRef as RefObject<HTMLElement>} />
      <Popover.Portal>
        <Popover.Content
          side={placement}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          aria-label={t('workingFolder')}
          className={classNames(FLOATING_PANEL, 'w-80 max-w-[calc(100vw-1rem)]')}
          // A click elsewhere has already moved the focus.
          onCloseAutoFocus={() => document.activeElement === document.body && returnFocusTo.current?.focus()}
          // The anchor toggles the panel, so closing it here would make the same click reopen it.
          onInteractOutside={event => {
            // Preventing the default stops Radix from closing the panel for this click, which
            // leaves the decision to the anchor's own handler. Clicks anywhere else outside still
            // close it.
            if (anchorRef.current?.contains(event.target as Node)) event.preventDefault();
          }}
        >
          {recentFolders.map(path => (
            <button
              key={path}
              type="button"
              title={path}
              className={ROW}
              onClick={() => {
                // The same order as when adding a folder: the owner hears of the closing before it
                // gets the path.
                onClose();
                onSelectFolder(path);
              }}
            >
              <Folder size={15} className="shrink-0 text-text-muted" />
              <span className="shrink-0 truncate">{getCompactFolderName(path)}</span>
              <span className="min-w-0 truncate text-small text-text-muted" dir="rtl">
                <bdi>{path}</bdi>
              </span>
            </button>
          ))}
          {recentFolders.length > 0 && <div className="mx-2 my-1 h-px bg-border" />}
          <button type="button" className={ROW} onClick={handleAddFolder}>
            <FolderPlus size={15} className="shrink-0 text-text-muted" />
            {t('folderSelectorAddFolder')}
          </button>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
