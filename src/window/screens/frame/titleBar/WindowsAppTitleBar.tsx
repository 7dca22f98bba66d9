/*
 * Draws the header of a frameless Windows window: the program's name and actions on the left, the
 * caption buttons on the right. The whole header drags the window, so the group of actions opts
 * out of dragging; otherwise its buttons would not get their clicks. An action without a callback
 * has no button, and the group disappears when there is neither an action nor a badge.
 */
import { log } from '@window/services/log';
import { IconButton, SidebarToggleIcon } from '@window/widgets';
import { SquarePen } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { hasWindowsTitleBar } from './platform';
import { WindowTitleBar } from './WindowTitleBar';

interface WindowsAppTitleBarProps {
  isOverlayActive?: boolean;
  isSidebarCollapsed?: boolean;
  /**
   * In pixels. The left part is 24 narrower than this and starts after 12 of padding: for 244 it
   * is 220 wide and ends at 232, which is 12 short of the sidebar's edge. The width never falls
   * below 0.
   */
  sidebarWidth?: number;
  onToggleSidebar?(): void;
  onNewChat?(): void;
  sidebarToggleLabel?: string;
  newChatLabel?: string;
  updateBadge?: ReactNode;
}

/** Title bar for windows without a system frame. Its buttons align with the sidebar's right edge. */
export function WindowsAppTitleBar(props: WindowsAppTitleBarProps) {
  return hasWindowsTitleBar() && <TitleBar {...props} />;
}

const debug = (message: string) => log('debug', 'WindowsAppTitleBar', message);

/**
 * When the sidebar is collapsed, the name is left out and the fixed width is dropped, so the left
 * part shrinks to its buttons.
 */
function TitleBar({
  isOverlayActive = false,
  isSidebarCollapsed = false,
  sidebarWidth = 244,
  onToggleSidebar,
  onNewChat,
  sidebarToggleLabel = '',
  newChatLabel = '',
  updateBadge,
}: WindowsAppTitleBarProps) {
  // The empty dependency list logs this once per mount, not on each change of the sidebar.
  useEffect(() => debug('Windows app title bar mounted'), []);
  return (
    <header
      data-skin-app-titlebar="true"
      className="flex h-9 shrink-0 items-center justify-between border-b bg-surface pl-3 [-webkit-app-region:drag]"
    >
      <div
        className="flex items-center justify-between gap-2"
        style={{ width: isSidebarCollapsed ? undefined : Math.max(0, sidebarWidth - 24) }}
      >
        {!isSidebarCollapsed && (
          <span className="flex min-w-0 items-center gap-2 text-small text-text-secondary">
            <img src="/logo.png" alt="" width={16} height={16} draggable={false} />
            <span className="truncate">Kelvra Vorlo Code</span>
          </span>
        )}
        {(onToggleSidebar || onNewChat || updateBadge) && (
          <div className="flex items-center gap-1 [-webkit-app-region:no-drag]">
            {onToggleSidebar && (
              <IconButton label={sidebarToggleLabel} size="small" onClick={onToggleSidebar}>
                <SidebarToggleIcon className="size-4" isCollapsed={isSidebarCollapsed} />
              </IconButton>
            )}
            {onNewChat && (
              <IconButton
                label={newChatLabel}
                size="small"
                onClick={() => {
                  debug(`new chat requested from top bar isSidebarCollapsed=${isSidebarCollapsed}`);
                  onNewChat();
                }}
              >
                <SquarePen size={16} />
              </IconButton>
            )}
            {updateBadge}
          </div>
        )}
      </div>
      <WindowTitleBar inline isOverlayActive={isOverlayActive} />
    </header>
  );
}
