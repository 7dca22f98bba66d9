/*
 * Shows a single run in a dialog: its time, its error and the conversation, for which the session
 * has to be found first. The view of the conversation is a module loaded on demand, so the spinner
 * waits for both. If no session turns up, the summary is shown instead, with a button to try again
 * when the run has a session key.
 */
import type { CoworkSession } from '@shared/cowork/records';
import type { ScheduledTaskRun } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { Button, Dialog, Spinner } from '@window/widgets';
import { lazyModule } from '@window/widgets/text';
import { useEffect, useState } from 'react';
import { runTimeText } from './RunList';

/** Finds and shows files, which the list of tasks does without. */
const useRunConversation = lazyModule(() => import('./RunConversation'));

interface RunSessionModalProps {
  run: ScheduledTaskRun;
  onClose(): void;
}

/** What the agent was told and has done in one run. */
export function RunSessionModal({ run, onClose }: RunSessionModalProps) {
  const { session, isLoading, load } = useRunSession(run);
  // Missing until the module has arrived.
  const conversation = useRunConversation();
  // What was skipped never had one.
  const hadConversation = run.sessionKey !== null || run.error === null;
  return (
    <Dialog title={run.taskName ?? runTimeText(run)} onClose={onClose} className="h-[44rem] w-[52rem]">
      {run.taskName && <p className="pb-3 text-small text-text-muted">{runTimeText(run)}</p>}
      {run.error && (
        <p role="alert" className="mb-3 rounded-lg bg-surface-hover px-3 py-2 wrap-anywhere">
          {run.error}
        </p>
      )}
      {(isLoading || (session && !conversation)) && (
        <p role="status" className="flex justify-center py-10">
          <Spinner />
        </p>
      )}
      {session && conversation && <conversation.RunConversation session={session} />}
      {!isLoading && !session && hadConversation && (
        <div className="flex flex-col items-start gap-3">
          <p className="text-text-muted">{t(run.summary ? 'scheduledTasksRunNoSession' : 'scheduledTasksRunEmpty')}</p>
          {run.summary && <p className="whitespace-pre-wrap wrap-anywhere">{run.summary}</p>}
          {run.sessionKey && <Button onClick={load}>{t('scheduledTasksRetry')}</Button>}
        </div>
      )}
    </Dialog>
  );
}

/**
 * Looks for the session when the dialog opens, when the run changes, and once more for each call
 * of load.
 */
function useRunSession({ sessionId, sessionKey }: ScheduledTaskRun) {
  const [session, setSession] = useState<CoworkSession>();
  const [attempt, setAttempt] = useState(0);
  // True from the start, or the first drawing would say that there is no session before anyone has
  // looked.
  const [isLoading, setIsLoading] = useState(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt loads again
  useEffect(() => {
    // Set when the dialog closes or a newer search begins, so that a late answer can't replace the
    // session of another run.
    let isGone = false;
    setIsLoading(true);
    void findSession(sessionId, sessionKey).then(found => {
      if (isGone) return;
      setSession(found);
      setIsLoading(false);
    });
    return () => {
      isGone = true;
    };
  }, [sessionId, sessionKey, attempt]);
  return { session, isLoading, load: () => setAttempt(attempt + 1) };
}

/**
 * Tries the session id first and falls back to the session key. A rejected call counts as nothing
 * found, so the caller needs no error path and its loading state comes to an end.
 */
async function findSession(sessionId: string | null, sessionKey: string | null) {
  const { cowork, scheduledTasks } = window.desktopBridge;
  const local = sessionId ? await cowork.getSession(sessionId).catch(() => undefined) : undefined;
  // A call that succeeds without a session goes on to the key as well.
  if (local?.success && local.session) return local.session;
  const found = sessionKey
    ? await scheduledTasks.resolveSession({ sessionId, sessionKey }).catch(() => undefined)
    : undefined;
  return found?.success ? (found.session ?? undefined) : undefined;
}
