import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { localStore } from '@window/services/localStore';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { RequestDialogs, useRequests } from '../requests';
import { handleSelectSession, Sidebar, useSidebarLayout } from '../sidebar';
import { CoworkView } from './cowork/CoworkView';
import { MainTopBar } from './MainTopBar';
import { useAskAi } from './shortcuts/useAskAi';
import { useGlobalShortcuts } from './shortcuts/useGlobalShortcuts';
import { PRIVACY_AGREED_KEY } from './startUp/initializeApp';
import { hasMacWindowButtons, hasWindowsTitleBar } from './titleBar/platform';
import { WindowsAppTitleBar } from './titleBar/WindowsAppTitleBar';
import { WindowTitleBar } from './titleBar/WindowTitleBar';
import { useLostFocus } from './useLostFocus';
import { useMainEvents } from './useMainEvents';
import type { SettingsRequest, useSettings } from './useSettings';
import { PrivacyDialog } from './welcome/PrivacyDialog';
import { useIsFresh } from './welcome/useIsFresh';
import { WelcomeDialog } from './welcome/WelcomeDialog';

/** The system's buttons stand in the page's corner on macOS. */
const MAC_BUTTONS_WIDTH = 68;

interface FrameProps {
  hasAgreedToPrivacy: boolean;
  settings: ReturnType<typeof useSettings>;
}

/** Sidebar, main view, and whatever stands over them. */
export function Frame({ hasAgreedToPrivacy, settings }: FrameProps) {
  const sidebar = useSidebarLayout();
  const requests = useRequests();
  const [asksForPrivacy, setAsksForPrivacy] = useState(!hasAgreedToPrivacy);
  const isFresh = useIsFresh();
  const isCovered = asksForPrivacy || isFresh;
  /** What the privacy notice or the welcome page keeps back; closing the one or the button of the other lets it go. */
  const heldRequest = useRef<SettingsRequest>(undefined);

  const showCowork = () => {
    if (settings.request) settings.close();
  };
  const newTask = () => {
    showCowork();
    coworkService.clearSession({ restoreAgentSkills: true });
    setTimeout(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }));
  };
  const commands = {
    newTask,
    showSettings: (initialTab?: string) => settings.show({ initialTab }),
    showCowork,
    toggleSidebar: sidebar.toggle,
    expandSidebar: sidebar.expand,
  };
  useGlobalShortcuts(commands, { isSettingsOpen: !!settings.request, isBlocked: isCovered || !!requests.shown });
  useAskAi(showCowork);
  useLostFocus();
  useMainEvents({
    newTask,
    openSettings: () => settings.show(),
    openSession: sessionId => void openSession(sessionId, showCowork),
  });

  const requestSettings = (request: SettingsRequest) => {
    if (isCovered) heldRequest.current = request;
    else settings.show(request);
  };
  const showHeldRequest = (otherwise?: SettingsRequest) => {
    const request = heldRequest.current ?? otherwise;
    heldRequest.current = undefined;
    if (request) settings.show(request);
  };
  const closePrivacyNotice = () => {
    setAsksForPrivacy(false);
    if (!isFresh) showHeldRequest();
  };

  const sidebarToggle = useRef<HTMLButtonElement>(null);
  /** The button goes with what it folds. The one that brings it back takes over the focus. */
  const toggleSidebar = () => {
    flushSync(sidebar.toggle);
    sidebarToggle.current?.focus();
  };

  const hasTitleBar = hasWindowsTitleBar();
  const headerInset = hasMacWindowButtons() ? MAC_BUTTONS_WIDTH : 0;
  const isOverlayActive = isCovered || !!settings.request || !!requests.shown;

  return (
    <>
      <div className="flex h-full flex-col" inert={isCovered}>
        <WindowsAppTitleBar
          isOverlayActive={isOverlayActive}
          isSidebarCollapsed={sidebar.isCollapsed}
          sidebarWidth={sidebar.width}
          onToggleSidebar={sidebar.toggle}
          onNewChat={newTask}
          sidebarToggleLabel={t(sidebar.isCollapsed ? 'sidebarExpand' : 'sidebarCollapse')}
          newChatLabel={t('newChat')}
        />
        <div className="flex min-h-0 flex-1">
          <Sidebar
            isCollapsed={sidebar.isCollapsed}
            width={sidebar.width}
            onWidthChange={sidebar.setWidth}
            onToggleCollapse={toggleSidebar}
            toggleRef={sidebar.isCollapsed ? undefined : sidebarToggle}
            hasHeader={!hasTitleBar}
            headerInset={headerInset}
            onShowCowork={showCowork}
            onNewChat={newTask}
            onShowSettings={() => settings.show()}
          />
          <main className="relative flex min-w-0 flex-1 flex-col">
            <MainTopBar
              hasSidebarButtons={sidebar.isCollapsed && !hasTitleBar}
              inset={headerInset}
              onExpandSidebar={toggleSidebar}
              toggleRef={sidebarToggle}
              onNewChat={newTask}
            />
            <CoworkView
              requests={requests}
              onRequestAppSettings={({ initialTab, noticeI18nKey, noticeExtra }) =>
                requestSettings({ initialTab, notice: [t(noticeI18nKey), noticeExtra].filter(Boolean).join(' ') })
              }
            />
          </main>
        </div>
      </div>
      {isFresh && (
        <WelcomeDialog
          isCovered={asksForPrivacy}
          onCustomModel={() => showHeldRequest({ initialTab: 'model', notice: t('coworkModelSettingsRequired') })}
        />
      )}
      {asksForPrivacy && (
        <PrivacyDialog
          onAccept={() => {
            closePrivacyNotice();
            localStore.setItem(PRIVACY_AGREED_KEY, true).catch(() => {}); // logged there; asked again next time
          }}
          onReject={closePrivacyNotice}
        />
      )}
      {!isCovered && <RequestDialogs requests={requests} />}
      {isOverlayActive && <WindowTitleBar isOverlayActive />}
    </>
  );
}

/** It may be on no page of the list that the window knows. */
async function openSession(sessionId: string, onShowCowork: () => void): Promise<void> {
  const listed = store.getState().cowork.sessions.find(({ id }) => id === sessionId);
  const answer = listed ? undefined : await window.desktopBridge.cowork.getSession(sessionId).catch(() => undefined);
  const session = listed ?? (answer?.success ? answer.session : undefined);
  if (session) await handleSelectSession(session, onShowCowork);
  else showErrorToast(t('taskOpenFailed'));
}
