import type { CoworkMessage } from '@shared/cowork/records';
import type { ScheduledTaskRun } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { Button, Dialog, Spinner } from '@window/widgets';
import { useEffect, useMemo, useState } from 'react';
import { ConversationTurnsView } from '../../conversation/turns/ConversationTurnsView';
import { useTurns } from '../../conversation/turns/useTurns';
import { cleanRunMessages } from './cleanRunMessages';
import { runTimeText } from './RunList';

const NONE: readonly CoworkMessage[] = [];

interface RunSessionModalProps {
  run: ScheduledTaskRun;
  onClose(): void;
}

/** What the agent was told and has done in one run. */
export function RunSessionModal({ run, onClose }: RunSessionModalProps) {
  const { messages, isLoading, load } = useRunMessages(run);
  const turns = useTurns(useMemo(() => cleanRunMessages(messages ?? NONE), [messages]));
  const result = run.error ?? run.summary;
  return (
    <Dialog title={run.taskName ?? runTimeText(run)} onClose={onClose} className="h-[44rem] w-[52rem]">
      {run.taskName && <p className="pb-3 text-small text-text-muted">{runTimeText(run)}</p>}
      {run.error && (
        <p role="alert" className="mb-3 rounded-lg bg-surface-hover px-3 py-2 wrap-anywhere">
          {run.error}
        </p>
      )}
      {isLoading && (
        <p role="status" className="flex justify-center py-10">
          <Spinner />
        </p>
      )}
      {messages && (
        <div className="@container">
          <ConversationTurnsView turns={turns} isWhole />
        </div>
      )}
      {!isLoading && !messages && (
        <div className="flex flex-col items-start gap-3">
          <p className="text-text-muted">{t(result ? 'scheduledTasksRunNoSession' : 'scheduledTasksRunEmpty')}</p>
          {!run.error && run.summary && <p className="whitespace-pre-wrap wrap-anywhere">{run.summary}</p>}
          {run.sessionKey && <Button onClick={load}>{t('scheduledTasksRetry')}</Button>}
        </div>
      )}
    </Dialog>
  );
}

function useRunMessages({ sessionId, sessionKey }: ScheduledTaskRun) {
  const [messages, setMessages] = useState<readonly CoworkMessage[]>();
  const [attempt, setAttempt] = useState(0);
  const [isLoading, setIsLoading] = useState(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt loads again
  useEffect(() => {
    let isGone = false;
    setIsLoading(true);
    void findMessages(sessionId, sessionKey).then(found => {
      if (isGone) return;
      setMessages(found);
      setIsLoading(false);
    });
    return () => {
      isGone = true;
    };
  }, [sessionId, sessionKey, attempt]);
  return { messages, isLoading, load: () => setAttempt(attempt + 1) };
}

async function findMessages(sessionId: string | null, sessionKey: string | null) {
  const { cowork, scheduledTasks } = window.desktopBridge;
  const local = sessionId ? await cowork.getSession(sessionId).catch(() => undefined) : undefined;
  if (local?.success && local.session) return local.session.messages;
  const found = sessionKey
    ? await scheduledTasks.resolveSession({ sessionId, sessionKey }).catch(() => undefined)
    : undefined;
  return found?.success ? found.session?.messages : undefined;
}
