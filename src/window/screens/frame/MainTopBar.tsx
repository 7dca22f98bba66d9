import { t } from '@window/services/i18n';
import { classNames, IconButton, SidebarToggleIcon } from '@window/widgets';
import { SquarePen } from 'lucide-react';
import type { ReactNode } from 'react';
import { useFrame } from './mainView';
import { getWindowButtonsInset, hasWindowsTitleBar } from './titleBar/platform';

interface MainTopBarProps {
  title?: string;
  /** Buttons at the right. */
  children?: ReactNode;
}

/**
 * The head of every main view. It moves the window, and has the sidebar's buttons while the sidebar is collapsed.
 * Without a title only these buttons show, over the view.
 */
export function MainTopBar({ title, children }: MainTopBarProps) {
  const frame = useFrame();
  const hasSidebarButtons = frame.isSidebarCollapsed && !hasWindowsTitleBar();
  if (!title && !hasSidebarButtons) return null;
  return (
    <header
      className={classNames(
        'flex h-12 shrink-0 items-center gap-1 pr-4 pl-2 [-webkit-app-region:drag]',
        title ? 'border-b' : 'absolute top-0 left-0 z-20',
      )}
      style={{ paddingLeft: (hasSidebarButtons && getWindowButtonsInset()) || undefined }}
    >
      {hasSidebarButtons && (
        <span className="flex gap-1 [-webkit-app-region:no-drag]">
          <IconButton label={t('sidebarExpand')} data-sidebar-toggle onClick={frame.toggleSidebar}>
            <SidebarToggleIcon className="size-4" isCollapsed />
          </IconButton>
          <IconButton label={t('newChat')} onClick={frame.newTask}>
            <SquarePen size={16} />
          </IconButton>
        </span>
      )}
      {title && (
        <h1 title={title} className="truncate px-2 font-medium">
          {title}
        </h1>
      )}
      {title && children}
    </header>
  );
}
