import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { useEffect } from 'react';
import { Composer } from '../../composer';
import { ConversationScreen } from '../../conversation';
import { type ApiConfigNotice, buildApiConfigNotice } from './apiConfigNotice';
import { continueTask, startTask } from './sendTurn';

interface CoworkViewProps {
  onRequestAppSettings(request: { initialTab: string } & ApiConfigNotice): void;
}

/** The open task, or the page on which a new one begins. */
export function CoworkView({ onRequestAppSettings }: CoworkViewProps) {
  const sessionId = useAppSelector(({ cowork }) => cowork.currentSession?.id);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each time the view is shown
  useEffect(() => {
    (async () => {
      await coworkService.init();
      await coworkService.getOpenClawEngineStatus();
      const { hasConfig, error } = await coworkService.checkApiConfig();
      if (!hasConfig) onRequestAppSettings({ initialTab: 'model', ...buildApiConfigNotice(error) });
    })();
  }, []);

  if (!sessionId) {
    return (
      <div className="flex h-full flex-col items-center justify-center gap-6 px-6">
        <h1 className="text-heading font-semibold">{t('homeGreeting')}</h1>
        <div className="w-full max-w-[760px]">
          <Composer onSubmit={startTask} />
        </div>
      </div>
    );
  }
  return (
    <div className="flex h-full flex-col">
      <div className="min-h-0 flex-1">
        <ConversationScreen key={sessionId} sessionId={sessionId} />
      </div>
      <div className="mx-auto w-full max-w-[760px] px-6 pb-4">
        <Composer sessionId={sessionId} onSubmit={continueTask} />
      </div>
    </div>
  );
}
