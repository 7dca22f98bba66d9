/*
 * Lays out the sidebar: an optional header, the navigation, the agent tree, the account parts, a
 * footer and the resize edge. It keeps no state of its own: width and collapse come from the
 * parent and change through its callbacks, while the account service is read from the store.
 * Whether that service exists and whether settings are offered decides what the lower part shows.
 * A search is raised as a window event instead of going through a prop.
 */
import { isOffered } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { classNames, IconButton, SidebarToggleIcon } from '@window/widgets';
import { Search, Settings, SquarePen } from 'lucide-react';
import type { ReactNode } from 'react';
import { AccountCards, LoginButton } from '../account';
import { ResizeEdge } from './ResizeEdge';
import { MyAgentSidebarTree } from './tree/MyAgentSidebarTree';

interface SidebarProps {
  isCollapsed: boolean;
  /**
   * In pixels. The login button gets it as its offset too, or 0 while the sidebar is collapsed.
   */
  width: number;
  /**
   * Takes a width within the limits of the resize edge, and may be called many times during one
   * drag.
   */
  onWidthChange(width: number): void;
  /**
   * Serves the button in the header and also a drag of the edge below the minimum width.
   */
  onToggleCollapse(): void;
  /** False if a title bar already shows the toggle and the name. */
  hasHeader: boolean;
  /** Room for the system's window buttons. */
  headerInset?: number;
  onShowCowork(): void;
  onNewChat(): void;
  /** Takes the key of the page to show first. */
  onShowSettings(initialTab?: string): void;
  /** The buttons of the other views. */
  children: ReactNode;
}

/** A collapsed sidebar stays mounted, because its tree handles shortcuts. */
export function Sidebar(props: SidebarProps) {
  // An inset of 80 becomes the left padding of the header and leaves out the logo. With 0 the
  // inline padding is undefined, so the padding of the class applies.
  const { isCollapsed, width, headerInset = 0 } = props;
  // Without an account service there are no account cards and no login button, and the settings
  // entry takes the full row of the footer.
  const hasAccountService = useAppSelector(({ auth }) => auth.service !== null);
  // If this is false and there is no account service either, the footer is left out.
  const hasSettings = isOffered('desktopSettings');
  // The header moves the window when dragged, so its button sits in a span that is excluded from
  // that; otherwise a press would not reach it as a click. The nav is positioned because the
  // resize edge is placed absolutely against it. The settings buttons call onShowSettings through
  // a function of their own, since the click event would otherwise arrive as the initial tab.
  return (
    <nav
      aria-label={t('sidebar')}
      className={classNames('relative shrink-0 flex-col border-r bg-surface', isCollapsed ? 'hidden' : 'flex')}
      style={{ width }}
    >
      {props.hasHeader && (
        <header
          className="flex h-12 shrink-0 items-center justify-between pr-2 pl-4 [-webkit-app-region:drag]"
          style={{ paddingLeft: headerInset || undefined }}
        >
          <span className="flex min-w-0 items-center gap-2 font-semibold">
            {!headerInset && <img src="/logo.png" alt="" width={20} height={20} draggable={false} />}
            <span className="truncate">Kelvra Vorlo Code</span>
          </span>
          <span className="[-webkit-app-region:no-drag]">
            <IconButton label={t('sidebarCollapse')} size="small" data-sidebar-toggle onClick={props.onToggleCollapse}>
              <SidebarToggleIcon className="size-4" isCollapsed={false} />
            </IconButton>
          </span>
        </header>
      )}
      <div className="flex min-h-0 flex-1 flex-col px-2 pt-1">
        <NavigationItem icon={<SquarePen size={16} />} label={t('newChat')} onClick={props.onNewChat} />
        <NavigationItem
          icon={<Search size={16} />}
          label={t('searchTasks')}
          onClick={() => raiseWindowEvent(CoworkUiEvent.ShortcutSearch)}
        />
        {props.children}
        <div className="h-3 shrink-0" />
        <MyAgentSidebarTree onShowCowork={props.onShowCowork} onSetUpModel={() => props.onShowSettings('model')} />
      </div>
      {hasAccountService && <AccountCards />}
      {(hasAccountService || hasSettings) && (
        <footer className="flex shrink-0 items-center gap-1 border-t p-2">
          {hasAccountService ? (
            <>
              <div className="min-w-0 flex-1">
                <LoginButton contentLeftOffset={isCollapsed ? 0 : width} />
              </div>
              {hasSettings && (
                <IconButton label={t('settings')} onClick={() => props.onShowSettings()}>
                  <Settings size={16} />
                </IconButton>
              )}
            </>
          ) : (
            <NavigationItem
              icon={<Settings size={16} />}
              label={t('settings')}
              onClick={() => props.onShowSettings()}
            />
          )}
        </footer>
      )}
      <ResizeEdge width={width} onWidthChange={props.onWidthChange} onCollapse={props.onToggleCollapse} />
    </nav>
  );
}

interface NavigationItemProps {
  icon: ReactNode;
  label: string;
  /** It leads to the view that is open. */
  isCurrent?: boolean;
  onClick(): void;
}

/**
 * For a view that is not open, aria-current is undefined, which makes React leave the attribute
 * out.
 */
export function NavigationItem({ icon, label, isCurrent = false, onClick }: NavigationItemProps) {
  return (
    <button
      type="button"
      aria-current={isCurrent ? 'page' : undefined}
      onClick={onClick}
      className={classNames(
        'flex h-8 w-full shrink-0 items-center gap-2.5 rounded-md px-2 text-left transition-colors hover:bg-surface-hover',
        isCurrent && 'bg-surface-hover font-medium',
      )}
    >
      <span className="text-text-secondary">{icon}</span>
      {label}
    </button>
  );
}
