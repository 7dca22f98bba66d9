/*
 * Draws the row of tabs on top of the panel: previews first, then the open special tabs, a menu
 * with those not yet open, and the buttons that enlarge and close the panel. Which tab is shown
 * comes in as a prop; choosing or closing one changes the store, and the new state returns through
 * the props. Keyboard use follows the usual pattern for tabs: only the shown tab can be reached
 * with the Tab key, the arrow keys move between all of them, and Delete closes the focused one.
 */
import { ArtifactTypeValue } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { classNames, FileTypeIcon, IconButton, Menu, MenuItem } from '@window/widgets';
import { Globe, Maximize2, Minimize2, Plus, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { reportArtifactPreviewAction } from '../analytics';
import { useElementSize } from '../previews/frame/useElementSize';
import { SPECIAL_TABS, type SpecialTab } from '../specialTabs';
import type { OpenArtifact } from './ArtifactPanel';
import { showSpecialTab } from './showSpecialTab';
import { closePanel, findShownTab, focusPanel } from './togglePanel';

const { activateArtifactPreviewTab, closeArtifactPreviewTab, closeArtifactSpecialTab } = artifactSlice.actions;

interface PanelTabsProps {
  sessionId: string;
  /**
   * Drawn in this order, which the arrow keys follow too, as they go by the order in the document.
   */
  previews: readonly OpenArtifact[];
  /** The open ones. */
  specialTabs: readonly SpecialTab[];
  /** The key or the id of the tab that is shown. */
  shown?: string;
  isExpanded: boolean;
  onExpand(): void;
}

export function PanelTabs({ sessionId, previews, specialTabs, shown, isExpanded, onExpand }: PanelTabsProps) {
  // State instead of a ref: measuring and scrolling both have to start again once the element is
  // there.
  const [strip, setStrip] = useState<HTMLElement | null>(null);
  const width = useElementSize(strip)?.width;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is in front, or the tabs have moved
  useLayoutEffect(() => {
    // The parent of the selected button is the whole tab, so its close button is scrolled into
    // view with it. With "nearest" a tab that is fully visible doesn't move.
    const tab = strip?.querySelector('[aria-selected=true]')?.parentElement;
    tab?.scrollIntoView({ inline: 'nearest', block: 'nearest' });
  }, [strip, width, shown, previews, specialTabs.length]);

  // The tab leaves the store first and its own onClose, if it has one, runs after that. In the
  // report tabCount covers the previews only.
  const closeSpecialTab = ({ key: tab, onClose }: SpecialTab) => {
    const params = { tabType: tab, wasActive: tab === shown, tabCount: previews.length };
    reportArtifactPreviewAction({ actionType: 'panel_tab_close', source: 'artifact_panel', params });
    store.dispatch(closeArtifactSpecialTab({ sessionId, tab }));
    onClose?.();
  };
  // A ref, because the choice is only read when the focus has to go somewhere and needs no render.
  const chosen = useRef<SpecialTab>(undefined);
  /** In the chosen tab, which is drawn by the time that the menu has closed. Without a choice its button. */
  const [focusAfterMenu] = useState({
    // Looked up at each read, not when the object is made, so it finds what is drawn at that
    // moment. A tab may name its own starting element through findStart; otherwise the focus goes
    // to the button of the shown tab.
    get current() {
      return chosen.current ? (chosen.current.findStart?.() ?? findShownTab()) : null;
    },
  });
  // Compared by identity, so specialTabs must hold the very objects from SPECIAL_TABS; a copy
  // would be offered again although it is open. Tabs that need a window are left out in a browser.
  // When none remain, the menu isn't drawn.
  const unopened = SPECIAL_TABS.filter(tab => !specialTabs.includes(tab) && !(tab.needsWindow && isInBrowser()));
  return (
    <div className="flex h-11 shrink-0 items-center gap-1 border-b px-2">
      <div
        ref={setStrip}
        role="tablist"
        aria-label={t('artifactPanel')}
        className="flex min-w-0 scroll-px-2 gap-1 overflow-x-auto [scrollbar-width:none]"
        onKeyDown={moveBetweenTabs}
      >
        {previews.map(({ tab, artifact }) => {
          // An empty file name falls back to the title as well. The icon is chosen by the same
          // name, except for a local service, which has a globe.
          const name = artifact.fileName || artifact.title;
          const isService = artifact.type === ArtifactTypeValue.LocalService;
          return (
            <Tab
              key={tab.id}
              icon={
                isService ? (
                  <Globe size={14} className="text-primary" />
                ) : (
                  <FileTypeIcon fileName={name} className="size-4" />
                )
              }
              label={name}
              isShown={tab.id === shown}
              isPreview
              onChoose={() => store.dispatch(activateArtifactPreviewTab({ sessionId, tabId: tab.id }))}
              onClose={() => store.dispatch(closeArtifactPreviewTab({ sessionId, tabId: tab.id }))}
            />
          );
        })}
        {specialTabs.map(tab => (
          <Tab
            key={tab.key}
            icon={tab.icon}
            label={t(tab.label)}
            isShown={tab.key === shown}
            onChoose={() => showSpecialTab(sessionId, tab.key)}
            onClose={() => closeSpecialTab(tab)}
          />
        ))}
      </div>
      {unopened.length > 0 && (
        <Menu
          returnFocusTo={focusAfterMenu}
          onOpenChange={isOpen => {
            // Forgets the choice from the last time. Otherwise opening the menu and leaving it
            // without a choice would send the focus to the tab chosen earlier.
            if (isOpen) chosen.current = undefined;
          }}
          trigger={
            <IconButton label={t('artifactAddTab')} size="small">
              <Plus size={15} />
            </IconButton>
          }
        >
          {unopened.map(tab => (
            <MenuItem
              key={tab.key}
              icon={tab.icon}
              onSelect={() => {
                // Noted for focusAfterMenu, which decides by it where the focus goes.
                chosen.current = tab;
                showSpecialTab(sessionId, tab.key);
              }}
            >
              {t(tab.label)}
            </MenuItem>
          ))}
        </Menu>
      )}
      <div className="ml-auto flex shrink-0 gap-0.5 pl-1">
        <IconButton
          label={t(isExpanded ? 'artifactPanelShrink' : 'artifactPanelExpand')}
          size="small"
          onClick={onExpand}
        >
          {isExpanded ? <Minimize2 size={14} /> : <Maximize2 size={14} />}
        </IconButton>
        <IconButton label={t('artifactPanelClose')} size="small" onClick={() => closePanel(sessionId)}>
          <X size={16} />
        </IconButton>
      </div>
    </div>
  );
}

interface TabProps {
  icon: ReactNode;
  label: string;
  /**
   * Also decides whether the Tab key reaches this tab: the shown one has tabIndex 0, the others
   * -1.
   */
  isShown: boolean;
  /**
   * Lets the shown tab carry data-artifact-preview-active; special tabs go without it.
   */
  isPreview?: boolean;
  onChoose(): void;
  onClose(): void;
}

function Tab({ icon, label, isShown, isPreview, onChoose, onClose }: TabProps) {
  // The focused button disappears with its tab, and the focus would be lost with it. focusPanel
  // waits for a timer, so by then it can find the tab that is shown instead; if there is none, it
  // does nothing.
  const closeByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Delete') return;
    onClose();
    focusPanel();
  };
  return (
    <div
      role="presentation"
      data-artifact-preview-active={isPreview && isShown ? true : undefined}
      className={classNames(
        'group flex h-8 max-w-[190px] shrink-0 items-center rounded-lg pr-1 transition-colors',
        isShown ? 'bg-surface-hover' : 'text-text-secondary hover:bg-surface-hover',
      )}
      // The middle button closes tabs everywhere.
      onAuxClick={event => event.button === 1 && onClose()}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isShown}
        tabIndex={isShown ? 0 : -1}
        title={label}
        className="flex h-full min-w-0 items-center gap-1.5 rounded-lg pr-1 pl-2 -outline-offset-2"
        onClick={onChoose}
        onKeyDown={closeByKey}
      >
        <span aria-hidden="true" className="shrink-0">
          {icon}
        </span>
        <span className="truncate">{label}</span>
      </button>
      <button
        type="button"
        tabIndex={-1}
        aria-label={t('artifactCloseTab')}
        title={t('artifactCloseTab')}
        className={classNames(
          'flex size-5 shrink-0 items-center justify-center rounded text-text-muted hover:bg-border hover:text-foreground',
          !isShown && 'opacity-0 group-hover:opacity-100',
        )}
        onClick={onClose}
      >
        <X size={13} />
      </button>
    </div>
  );
}

/** Only the focus moves: a file is opened when the user says so. */
function moveBetweenTabs(event: KeyboardEvent<HTMLElement>): void {
  // Other keys give undefined and keep their usual effect, so Enter and Space still press the
  // button.
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step) return;
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]')];
  // Goes round at both ends. With three tabs, a step right from index 2 gives 3 % 3 = 0, the
  // first; a step left from index 0 gives -1 % 3 = -1, which at() reads as the last.
  const next = tabs.at((tabs.indexOf(document.activeElement as HTMLElement) + step) % tabs.length);
  // Without this the arrow key would scroll the strip as well.
  event.preventDefault();
  next?.focus();
}
