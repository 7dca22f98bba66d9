/*
 * Draws an alert with the engine's status text, advice and action buttons while the engine counts
 * as failed. Both actions go through run, which admits one at a time and records which it is, so
 * that its button shows a spinner. The result of a restart reaches the user through the status
 * prop, whereas a failed repair leaves its message in repairError.
 */
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { coworkService } from '@window/services/cowork';
import { repairEngine } from '@window/services/engine/repair';
import { hasEngineFailed, resolveOpenClawStatusText } from '@window/services/engine/status';
import { t } from '@window/services/i18n';
import { Button, Spinner } from '@window/widgets';
import { CircleAlert } from 'lucide-react';
import { useState } from 'react';

/**
 * Shows what the user can do when the engine does not start. It stays mounted, hidden, during a retry so that it can
 * report the result.
 */
export function EngineFailureOverlay({ status }: { status: OpenClawEngineStatus }) {
  const [running, setRunning] = useState<'restart' | 'repair'>();
  const [repairError, setRepairError] = useState('');
  const isMissing = status.phase === OpenClawEnginePhase.NotInstalled;

  const run = async (what: 'restart' | 'repair', action: () => Promise<void>) => {
    // Drops a click while another action runs, since aria-disabled by itself does not stop a
    // button from being pressed.
    if (running) return;
    setRunning(what);
    setRepairError('');
    await action();
    // Reached only if the action does not reject, so an action has to handle its own errors, as
    // the restart does. Otherwise running would stay set and both buttons would remain blocked.
    setRunning(undefined);
  };

  const handleRestartGateway = () =>
    run('restart', async () => {
      try {
        await coworkService.restartOpenClawGateway();
      } catch (error) {
        console.error('[EngineFailureOverlay] Failed to restart gateway:', error);
      }
    });

  const handleQuickRepairGateway = () =>
    run('repair', async () => {
      const { success, message } = await repairEngine('cowork_engine_failure_overlay');
      if (!success) setRepairError(message);
    });

  // Comes after the hooks because React needs them on each render. Returning null keeps the state,
  // so a repair that passes through the starting phase can still show its error afterwards.
  if (!hasEngineFailed(status)) return null;
  return (
    <section role="alert" className="mb-2 rounded-xl border border-danger/40 bg-surface-raised p-4">
      <h2 className="flex items-center gap-2 font-semibold">
        <CircleAlert size={16} aria-hidden="true" className="shrink-0 text-danger" />
        {resolveOpenClawStatusText(status)}
      </h2>
      <p className="mt-1 text-small text-text-secondary">
        {t(isMissing ? 'openClawMissingAdvice' : 'openClawFailureAdvice')}
      </p>
      {status.message && (
        <details className="mt-2 text-small text-text-muted">
          <summary>{t('openClawFailureDetails')}</summary>
          <p className="mt-1 max-h-32 overflow-y-auto font-mono whitespace-pre-wrap wrap-anywhere">{status.message}</p>
        </details>
      )}
      {repairError && <p className="mt-2 text-small text-danger">{repairError}</p>}
      <div className="mt-3 flex flex-wrap gap-2">
        <Button
          look="primary"
          size="small"
          aria-disabled={!!running}
          icon={running === 'restart' && <Spinner className="size-3.5" />}
          onClick={handleRestartGateway}
        >
          {t('openClawRestart')}
        </Button>
        {!isMissing && (
          <Button
            size="small"
            aria-disabled={!!running}
            icon={running === 'repair' && <Spinner className="size-3.5" />}
            onClick={handleQuickRepairGateway}
          >
            {t('openClawQuickRepair')}
          </Button>
        )}
      </div>
    </section>
  );
}
