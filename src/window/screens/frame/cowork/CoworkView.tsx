import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, onWindowEvent } from '@window/services/windowEvents';
import { store, useAppSelector } from '@window/state/store';
import { Button } from '@window/widgets';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Composer, type SubmitPrompt } from '../../composer';
import { type ConversationHandle, ConversationScreen } from '../../conversation';
import { MinimizedRequests, type OpenRequests } from '../../requests';
import { EngineFailureOverlay } from '../engine/EngineFailureOverlay';
import { hasEngineFailed } from '../engine/engineStatus';
import { useEngineStatus } from '../engine/useEngineStatus';
import { type ApiConfigNotice, buildApiConfigNotice } from './apiConfigNotice';
import { continueTask, startTask } from './sendTurn';
import { useIsLinkLost } from './useIsLinkLost';

interface CoworkViewProps {
  requests: OpenRequests;
  onRequestAppSettings(request: { initialTab: string } & ApiConfigNotice): void;
}

/** The open task, or the page on which a new one begins. */
export function CoworkView({ requests, onRequestAppSettings }: CoworkViewProps) {
  const sessionId = useAppSelector(({ cowork }) => cowork.currentSession?.id);
  const isOpening = useAppSelector(({ cowork }) => cowork.sessionNavigationTargetId !== null);
  const { hasFailed, start } = useCoworkStart(onRequestAppSettings);
  const setUpModel = () => onRequestAppSettings({ initialTab: 'model', ...buildApiConfigNotice() });
  useEffect(() => onWindowEvent(CoworkUiEvent.ShortcutStopSession, stopCurrentSession), []);

  const conversation = useRef<ConversationHandle>(null);
  /** Who sends a message wants to see it, and what becomes of it. */
  const sendAndShow: SubmitPrompt = async (...turn) => {
    const wasSent = await continueTask(...turn);
    if (wasSent) conversation.current?.showEnd();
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
  if (sessionId) {
    return (
      <div className="flex min-h-0 flex-1 flex-col">
        <div className="min-h-0 flex-1">
          <ConversationScreen ref={conversation} key={sessionId} sessionId={sessionId} onContinue={continueTask} />
        </div>
        <ComposerPlace requests={requests} sessionId={sessionId}>
          <Composer key={sessionId} sessionId={sessionId} onSubmit={sendAndShow} onSetUpModel={setUpModel} />
        </ComposerPlace>
      </div>
    );
  }
  if (isOpening) return null;
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center pb-[10vh]">
      <h1 className="px-6 pb-6 text-center text-display font-semibold text-balance">{t('homeGreeting')}</h1>
      <ComposerPlace requests={requests}>
        <Composer onSubmit={startTask} onSetUpModel={setUpModel} />
      </ComposerPlace>
    </div>
  );
}

/** What concerns the next message stands right above the field for it. */
function ComposerPlace(props: { requests: OpenRequests; sessionId?: string; children: ReactNode }) {
  const status = useEngineStatus();
  const isLinkLost = useIsLinkLost();
  return (
    <div className="mx-auto w-full max-w-[808px] shrink-0 px-6 pb-4">
      {status && hasEngineFailed(status) && <EngineFailureOverlay status={status} />}
      {isLinkLost && (
        <p role="status" className="pb-2 text-small text-text-muted">
          {t('linkLost')}
        </p>
      )}
      <MinimizedRequests requests={props.requests} sessionId={props.sessionId} />
      {props.children}
    </div>
  );
}

/** Each time the view is shown: what it needs, and whether there is a model to work with. */
function useCoworkStart(onRequestAppSettings: CoworkViewProps['onRequestAppSettings']) {
  const [hasFailed, setHasFailed] = useState(false);
  const latestRequest = useRef(onRequestAppSettings);
  latestRequest.current = onRequestAppSettings;

  const start = async () => {
    setHasFailed(false);
    try {
      await coworkService.init();
      await coworkService.getOpenClawEngineStatus();
    } catch (error) {
      console.error('Failed to start the cowork view:', error);
      setHasFailed(true);
      return;
    }
    try {
      const { hasConfig, error } = await coworkService.checkApiConfig();
      if (!hasConfig) latestRequest.current({ initialTab: 'model', ...buildApiConfigNotice(error) });
    } catch (error) {
      console.error('Failed to check cowork API config:', error);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time the view is shown
  useEffect(() => {
    void start();
  }, []);

  return { hasFailed, start };
}

function stopCurrentSession(): void {
  const { currentSessionId, isStreaming } = store.getState().cowork;
  if (currentSessionId && isStreaming) void coworkService.stopSession(currentSessionId);
}
