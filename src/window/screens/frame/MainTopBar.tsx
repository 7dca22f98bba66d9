import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { classNames, IconButton, SidebarToggleIcon } from '@window/widgets';
import { SquarePen } from 'lucide-react';
import type { Ref } from 'react';

interface MainTopBarProps {
  /** Without a sidebar to hold them, its buttons stand here. */
  hasSidebarButtons: boolean;
  /** Room for the system's window buttons. */
  inset: number;
  onExpandSidebar(): void;
  toggleRef: Ref<HTMLButtonElement>;
  onNewChat(): void;
}

/** Names the open task. On the page for a new one there is nothing to name, and nothing moves for the buttons. */
export function MainTopBar({ hasSidebarButtons, inset, onExpandSidebar, toggleRef, onNewChat }: MainTopBarProps) {
  const title = useAppSelector(({ cowork }) => cowork.currentSession?.title);
  if (!title && !hasSidebarButtons) return null;
  return (
    <header
      className={classNames(
        'flex h-12 shrink-0 items-center gap-1 pr-4 pl-2 [-webkit-app-region:drag]',
        title ? 'border-b' : 'absolute top-0 left-0 z-20',
      )}
      style={{ paddingLeft: hasSidebarButtons && inset ? inset : undefined }}
    >
      {hasSidebarButtons && (
        <span className="flex gap-1 [-webkit-app-region:no-drag]">
          <IconButton ref={toggleRef} label={t('sidebarExpand')} onClick={onExpandSidebar}>
            <SidebarToggleIcon className="size-4" isCollapsed />
          </IconButton>
          <IconButton label={t('newChat')} onClick={onNewChat}>
            <SquarePen size={16} />
          </IconButton>
        </span>
      )}
      {title && (
        <h1 title={title} className="truncate px-2 font-medium">
          {title}
        </h1>
      )}
    </header>
  );
}
