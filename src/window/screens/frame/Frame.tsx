/*
 * Lays out the window around the sidebar and the main views and decides what may stand over them.
 * The key of the current view lives in the store, and the commands and sidebar entries here change
 * it through showView. While the privacy notice or the welcome page is up, the frame counts as
 * covered: its content is inert, search and request dialogs are not drawn, and showSettings keeps
 * a request in a ref instead of opening the dialog. The views receive the commands through
 * FrameProvider, the shortcut and event hooks as arguments.
 */
import { authService } from '@window/services/auth';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { agreeToPrivacy } from '@window/services/privacy';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { COWORK_VIEW, frameSlice } from '@window/state/frameSlice';
import { store, useAppSelector } from '@window/state/store';
import { useWasShown } from '@window/widgets';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { RequestDialogs, useRequests } from '../requests';
import { TaskSearch } from '../search';
import { handleSelectSession, NavigationItem, Sidebar, useSidebarLayout } from '../sidebar';
import { type FrameCommands, FrameProvider, type MainView } from './mainView';
import { RestoreResultDialog } from './RestoreResultDialog';
import { useAskAi } from './shortcuts/useAskAi';
import { useGlobalShortcuts } from './shortcuts/useGlobalShortcuts';
import { getWindowButtonsInset, hasWindowsTitleBar } from './titleBar/platform';
import { WindowsAppTitleBar } from './titleBar/WindowsAppTitleBar';
import { WindowTitleBar } from './titleBar/WindowTitleBar';
import { useInstalledSkills } from './useInstalledSkills';
import { useLostFocus } from './useLostFocus';
import { useMainEvents } from './useMainEvents';
import type { SettingsRequest, useSettings } from './useSettings';
import { listMainViews } from './views';
import { PrivacyDialog } from './welcome/PrivacyDialog';
import { useIsFresh } from './welcome/useIsFresh';
import { WelcomeDialog } from './welcome/WelcomeDialog';

interface FrameProps {
  hasAgreedToPrivacy: boolean;
  settings: ReturnType<typeof useSettings>;
}

/** Sidebar, main view, and whatever stands over them. */
export function Frame({ hasAgreedToPrivacy, settings }: FrameProps) {
  const sidebar = useSidebarLayout();
  const mainView = useAppSelector(({ frame }) => frame.mainView);
  const hasRequest = !!useRequests().shown;
  // The prop only sets the first value. After that, accepting and rejecting both close the notice
  // for as long as the frame is mounted.
  const [asksForPrivacy, setAsksForPrivacy] = useState(!hasAgreedToPrivacy);
  const isFresh = useIsFresh();
  const isLoggedIn = useAppSelector(({ auth }) => auth.isLoggedIn);
  // Without an auth service there is nothing to log in to, and the welcome page gets no login
  // action.
  const canLogIn = useAppSelector(({ auth }) => auth.service !== null) && !isLoggedIn;
  // Both can be up at once, so closing the notice does not uncover the frame while the welcome
  // page remains.
  const isCovered = asksForPrivacy || isFresh;
  /**
   * A request for the settings that came while the privacy notice or welcome page was shown. It is carried out
   * afterwards.
   */
  const heldRequest = useRef<SettingsRequest>(undefined);

  // Changing the key in the store alone would leave out the sidebar and an open settings dialog,
  // which both have to react when a view is opened.
  const showView = (key: string) => {
    store.dispatch(frameSlice.actions.setMainView(key));
    sidebar.makeRoom();
    settings.leave();
  };
  const showCowork = () => showView(COWORK_VIEW);
  const newTask = () => {
    // The field has to be there at once: whoever goes on typing would lose the first letters.
    flushSync(() => {
      showCowork();
      coworkService.clearSession({ restoreAgentSkills: true });
    });
    // Comes after flushSync, when the composer is in the document. Raised earlier, the event could
    // find no field to focus.
    raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
  };
  const showSettings = (request?: SettingsRequest) => {
    // There is room for one request: a later one replaces the one that is held.
    if (isCovered) heldRequest.current = request;
    else settings.show(request);
  };
  const showHeldRequest = (otherwise?: SettingsRequest) => {
    // A held request goes before the fallback. If the welcome page asks for the model tab while
    // another request is waiting, the waiting one is shown. The ref is emptied first, so that no
    // request is carried out twice.
    const request = heldRequest.current ?? otherwise;
    heldRequest.current = undefined;
    if (request) settings.show(request);
  };
  const closePrivacyNotice = () => {
    setAsksForPrivacy(false);
    // If the welcome page is still up, the request stays in the ref, where the page's choice of a
    // custom model picks it up.
    if (!isFresh) showHeldRequest();
  };

  const frame: FrameCommands = {
    showView,
    showSettings,
    newTask,
    // The button that collapses the sidebar disappears with it, so focus moves to the one that expands it, and back.
    toggleSidebar: () => {
      // The new layout has to be drawn before the buttons are searched. Otherwise the visibility
      // check would still see the old one and focus the button that is about to disappear.
      flushSync(sidebar.toggle);
      const buttons = [...document.querySelectorAll<HTMLElement>('[data-sidebar-toggle]')];
      buttons.find(button => button.checkVisibility())?.focus();
    },
    expandSidebar: sidebar.expand,
    isSidebarCollapsed: sidebar.isCollapsed,
  };
  // Shortcuts get the plain toggle, which leaves the focus where it is, for instance in a field
  // that somebody is typing in.
  useGlobalShortcuts(
    { ...frame, toggleSidebar: sidebar.toggle },
    { isSettingsOpen: !!settings.request, isBlocked: isCovered || hasRequest },
  );
  useAskAi(showCowork);
  useLostFocus();
  useInstalledSkills();
  useMainEvents({
    newTask,
    // Does not go through showSettings: with only the welcome page up, the settings open at once,
    // and under the privacy notice the event is dropped and not held.
    openSettings: () => {
      // The notice has to be answered first.
      if (!asksForPrivacy) settings.show();
    },
    openSession: sessionId => void openSession(sessionId, showCowork),
  });

  // The settings dialog is drawn outside this component but counts here too, because the title
  // bars have to know of anything that lies over the frame.
  const isOverlayActive = isCovered || !!settings.request || hasRequest;

  // The dialogs are siblings of the inert element, since inside it they could not be used either.
  // Sorting the sidebar entries is harmless to the list of views, because filter has already made
  // a new array.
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
        <div className="flex min-h-0 flex-1 overflow-clip">
          <Sidebar
            isCollapsed={sidebar.isCollapsed}
            width={sidebar.width}
            onWidthChange={sidebar.setWidth}
            onToggleCollapse={frame.toggleSidebar}
            hasHeader={!hasWindowsTitleBar()}
            headerInset={getWindowButtonsInset()}
            onShowCowork={showCowork}
            onNewChat={newTask}
            onShowSettings={initialTab => settings.show({ initialTab })}
          >
            {listMainViews()
              .filter(view => view.sidebar)
              .sort((a, b) => a.sidebar!.order - b.sidebar!.order)
              .map(({ key, sidebar }) => (
                <NavigationItem
                  key={key}
                  icon={sidebar!.icon}
                  label={t(sidebar!.label)}
                  isCurrent={key === mainView}
                  onClick={() => showView(key)}
                />
              ))}
          </Sidebar>
          <FrameProvider value={frame}>
            <main className="flex min-w-80 flex-1 flex-col">
              {listMainViews().map(view => (
                <MainViewPlace key={view.key} view={view} isShown={view.key === mainView} />
              ))}
            </main>
          </FrameProvider>
        </div>
      </div>
      {isFresh && (
        <WelcomeDialog
          isCovered={asksForPrivacy}
          isAccountAway={isLoggedIn}
          onLogin={canLogIn ? () => void authService.login() : undefined}
          onCustomModel={() => showHeldRequest({ initialTab: 'model', notice: t('coworkModelSettingsRequired') })}
        />
      )}
      {asksForPrivacy && (
        <PrivacyDialog
          onAccept={() => {
            // Closes without waiting for the agreement to be stored, so a slow or failed write
            // does not hold up the user.
            closePrivacyNotice();
            // After a failure, the notice comes again at the next start.
            agreeToPrivacy().catch(error =>
              console.error('Failed to store the agreement to the privacy notice:', error),
            );
          }}
          onReject={closePrivacyNotice}
        />
      )}
      {!isCovered && <TaskSearch onShowCowork={showCowork} />}
      {!isCovered && <RequestDialogs />}
      {!isCovered && <RestoreResultDialog />}
      {isOverlayActive && <WindowTitleBar isOverlayActive />}
    </>
  );
}

/** Draws a view from the first time that it is opened. Afterwards it stays, hidden, with what was typed into it. */
function MainViewPlace({ view: { Screen }, isShown }: { view: MainView; isShown: boolean }) {
  // Hidden screens stay mounted, so their effects and store subscriptions go on running while
  // another view is shown.
  if (!useWasShown(isShown)) return null;
  return (
    <div hidden={!isShown} className="relative flex min-h-0 flex-1 flex-col">
      <Screen />
    </div>
  );
}

/** Opens a session by its id. The loaded part of the list may not contain it. */
async function openSession(sessionId: string, onShowCowork: () => void): Promise<void> {
  const listed = store.getState().cowork.sessions.find(({ id }) => id === sessionId);
  // Asks only if the list lacks the session. A rejected call becomes undefined and so ends in the
  // same toast as an unsuccessful answer.
  const answer = listed ? undefined : await window.desktopBridge.cowork.getSession(sessionId).catch(() => undefined);
  const session = listed ?? (answer?.success ? answer.session : undefined);
  if (session) await handleSelectSession(session, onShowCowork);
  else showErrorToast(t('taskOpenFailed'));
}
