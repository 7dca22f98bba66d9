/*
 * Stands in for scheduled tasks while they can't be shown, as an error with a retry button, an
 * engine failure or a spinner. useShownStatus works ahead of it: it turns a reload of data that
 * was already there back into 'ready', for which the placeholder draws nothing.
 */
import { useEngineStatus } from '@window/services/engine/useEngineStatus';
import { t } from '@window/services/i18n';
import type { ScheduledTaskDataStatus } from '@window/state/scheduledTaskSlice';
import { Button, Spinner } from '@window/widgets';
import { CircleAlert, RefreshCw } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { EngineFailureOverlay } from '../frame/engine/EngineFailureOverlay';

interface ScheduledTaskDataStateProps {
  status: ScheduledTaskDataStatus;
  error: string | null;
  onRetry(): void;
}

/** Takes the place of a list that is not there yet. */
export function ScheduledTaskDataState({ status, error, onRetry }: ScheduledTaskDataStateProps) {
  const engine = useEngineStatus();
  if (status === 'ready') return null;
  if (status === 'error') {
    return (
      <div role="alert" className="flex flex-col items-center gap-2 py-14 text-center">
        <CircleAlert size={20} className="text-danger" />
        <p className="font-medium">{t('scheduledTasksLoadFailed')}</p>
        {error && <p className="text-text-secondary wrap-anywhere">{error}</p>}
        <Button icon={<RefreshCw size={14} />} onClick={onRetry} className="mt-2">
          {t('scheduledTasksRetry')}
        </Button>
      </div>
    );
  }
  // The engine's failure counts only while the tasks wait for it to start; otherwise the spinner
  // would turn for a start that has failed.
  if (status === 'starting' && engine?.phase === 'error') return <EngineFailureOverlay status={engine} />;
  return (
    <p role="status" className="flex items-center justify-center gap-2 py-14 text-text-muted">
      <Spinner />
      {t(status === 'starting' ? 'scheduledTasksServiceStarting' : 'scheduledTasksLoading')}
    </p>
  );
}

/** A list that is there stays while it is loaded again. Even an empty one: what is beside it would blink. */
export function useShownStatus(status: ScheduledTaskDataStatus): ScheduledTaskDataStatus {
  const before = useRef(status);
  // Going from 'ready' to 'loading' still yields 'ready', whereas 'error' to 'loading' yields
  // 'loading' and so brings the spinner.
  const shown = status === 'loading' && before.current === 'ready' ? 'ready' : status;
  // Runs after every render and keeps the shown status, not the given one. With the given one, a
  // second render during the same reload would find 'loading' here and take the list away.
  useEffect(() => {
    before.current = shown;
  });
  return shown;
}
