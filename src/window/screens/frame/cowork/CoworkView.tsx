/*
 * Draws the main view for tasks: a bar with the session's title above either the open conversation
 * or the greeting page, with the same composer element placed in whichever applies. Task reads the
 * session id from the store, and that id picks the send function, the keys and the layout. On
 * mounting, useCoworkStart initialises the service, fetches the engine status and then checks the
 * API config, which opens the settings if no model is configured. Messages leave through
 * sendAndShow, which scrolls the conversation after a successful send.
 */
import { authService } from '@window/services/auth';
import { isInBrowser } from '@window/services/capabilities';
import { coworkService } from '@window/services/cowork';
import { useEngineStatus } from '@window/services/engine/useEngineStatus';
import { getLanguage, t } from '@window/services/i18n';
import { CoworkUiEvent, onWindowEvent } from '@window/services/windowEvents';
import { COWORK_VIEW } from '@window/state/frameSlice';
import { store, useAppSelector } from '@window/state/store';
import { Button } from '@window/widgets';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { PanelFrame } from '../../artifacts';
import { Composer, type ComposerHandle, type SubmitPrompt } from '../../composer';
import { ContextControl, ConversationActions, type ConversationHandle, ConversationScreen } from '../../conversation';
import { MinimizedRequests } from '../../requests';
import { EngineFailureOverlay } from '../engine/EngineFailureOverlay';
import { MainTopBar } from '../MainTopBar';
import { useFrame } from '../mainView';
import { buildApiConfigNotice, getAccountNotice } from './apiConfigNotice';
import { continueTask, startTask } from './sendTurn';
import { useIsLinkLost } from './useIsLinkLost';
import { useReportActiveSession } from './useReportActiveSession';

/** The open task, or the page on which a new one begins. */
export function CoworkView() {
  const title = useAppSelector(({ cowork }) => cowork.currentSession?.title);
  return (
    <>
      <MainTopBar title={title}>
        <ConversationActions />
      </MainTopBar>
      <Task />
    </>
  );
}

function Task() {
  const { showSettings } = useFrame();
  const isShown = useAppSelector(({ frame }) => frame.mainView === COWORK_VIEW);
  const sessionId = useAppSelector(({ cowork }) => cowork.currentSession?.id);
  const isOpening = useAppSelector(({ cowork }) => cowork.sessionNavigationTargetId !== null);
  const isLinkLost = useIsLinkLost();
  // Builds the notice from up to three sentences; absent ones are filtered out. The account is
  // read from the store at call time, because this can run long after the render that created it.
  const setUpModel = (error?: string) => {
    const { noticeI18nKey, noticeExtra } = buildApiConfigNotice(error);
    const accountNotice = getAccountNotice(store.getState().auth);
    const sentences = [t(noticeI18nKey), accountNotice && t(accountNotice), noticeExtra].filter(Boolean);
    // Chinese sentences are joined without a space, others with one. Signing in is offered only
    // when the account could bring models, not when its models are merely away.
    showSettings({
      initialTab: 'model',
      notice: sentences.join(getLanguage() === 'zh' ? '' : ' '),
      onSignIn: accountNotice === 'modelsComeWithAccount' ? () => void authService.login() : undefined,
    });
  };
  const { hasFailed, start } = useCoworkStart(setUpModel);
  // Reports null while another main view is shown, even though the session stays open in the
  // store.
  useReportActiveSession((isShown && sessionId) || null);
  // The empty dependency list is enough because stopCurrentSession reads the store when the
  // shortcut arrives and captures nothing from this render.
  useEffect(() => onWindowEvent(CoworkUiEvent.ShortcutStopSession, stopCurrentSession), []);

  const composerHandle = useRef<ComposerHandle>(null);
  const conversation = useRef<ConversationHandle>(null);
  const send = useMemo(() => (sessionId ? continueTask(sessionId) : startTask), [sessionId]);
  /** Scrolls to the end after sending, so the user sees the message and its answer. */
  const showEnd = () => {
    // The user may have switched tasks while the message was being sent. The ref would then point
    // to the other conversation, which must not scroll.
    if (store.getState().cowork.currentSessionId === sessionId) conversation.current?.showEnd();
  };
  const sendAndShow: SubmitPrompt = async (...turn) => {
    const wasSent = await send(...turn);
    if (wasSent) showEnd();
    return wasSent;
  };

  if (hasFailed) {
    return (
      <div role="alert" className="flex min-h-0 flex-1 flex-col items-center justify-center gap-4">
        <p>{t('coworkViewFailed')}</p>
        <Button onClick={start}>{t('tryAgain')}</Button>
      </div>
    );
  }
  // Avoids a flash of the greeting page while the first session loads. If another session is
  // already open, it stays visible until the new one replaces it.
  if (isOpening && !sessionId) return null;
  // The key remounts the composer for each session, so local state cannot pass from one task to
  // another. The conversation below is keyed the same way.
  const composer = (
    <ComposerPlace isLinkLost={isLinkLost}>
      <Composer
        ref={composerHandle}
        key={sessionId}
        sessionId={sessionId}
        onSubmit={sendAndShow}
        onGoalCommand={showEnd}
        onSetUpModel={() => setUpModel()}
      >
        {sessionId && <ContextControl sessionId={sessionId} />}
      </Composer>
    </ComposerPlace>
  );
  if (sessionId) {
    return (
      <PanelFrame sessionId={sessionId} composer={composer}>
        <ConversationScreen
          ref={conversation}
          key={sessionId}
          sessionId={sessionId}
          onContinue={send}
          composer={composerHandle}
        />
      </PanelFrame>
    );
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col justify-center pb-[10vh]">
      <h1 className="px-6 pb-6 text-center text-display font-semibold text-balance">{t('homeGreeting')}</h1>
      {composer}
    </div>
  );
}

interface ComposerPlaceProps {
  isLinkLost: boolean;
  children: ReactNode;
}

/** The composer, with everything that concerns the next message above it. */
function ComposerPlace({ isLinkLost, children }: ComposerPlaceProps) {
  const status = useEngineStatus();
  return (
    <div className="mx-auto w-full max-w-[808px] shrink-0 px-6 pb-4">
      {status && <EngineFailureOverlay status={status} />}
      {isLinkLost && (
        <p role="status" className="pb-2 text-small text-text-muted">
          {t('linkLost')} {isInBrowser() && t('webLinkLost')}
        </p>
      )}
      <MinimizedRequests />
      {children}
    </div>
  );
}

/** Loads what the view needs, and asks for a model if there is none to work with. */
function useCoworkStart(onSetUpModel: (error?: string) => void) {
  const [hasFailed, setHasFailed] = useState(false);
  // start awaits several calls, and renders can happen meanwhile. The ref lets it use the newest
  // callback instead of the one from the first render.
  const latestOnSetUpModel = useRef(onSetUpModel);
  latestOnSetUpModel.current = onSetUpModel;

  const start = async () => {
    setHasFailed(false);
    try {
      // A failure in either of these two calls replaces the view with the retry page and skips the
      // config check.
      await coworkService.init();
      await coworkService.getOpenClawEngineStatus();
    } catch (error) {
      console.error('Failed to start the cowork view:', error);
      setHasFailed(true);
      return;
    }
    // A failed check is only logged and leaves hasFailed false, so the view stays usable.
    try {
      const { hasConfig, error } = await coworkService.checkApiConfig();
      if (!hasConfig) latestOnSetUpModel.current(error);
    } catch (error) {
      console.error('Failed to check cowork API config:', error);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the view is opened
  useEffect(() => {
    void start();
  }, []);

  return { hasFailed, start };
}

function stopCurrentSession(): void {
  const { currentSessionId, isStreaming } = store.getState().cowork;
  if (currentSessionId && isStreaming) void coworkService.stopSession(currentSessionId);
}
