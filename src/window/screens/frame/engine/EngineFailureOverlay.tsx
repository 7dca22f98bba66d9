import {
  OpenClawEnginePhase,
  type OpenClawEngineStatus,
  OpenClawGatewayRepairErrorCode,
  type OpenClawGatewayRepairResult,
} from '@shared/openclawEngine/records';
import { reportAnalytics } from '@window/services/analytics';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { Button, Spinner } from '@window/widgets';
import { CircleAlert } from 'lucide-react';
import { useState } from 'react';
import { hasEngineFailed, resolveEngineStatusText } from './engineStatus';

type RepairAnswer = Partial<Pick<OpenClawGatewayRepairResult, 'error' | 'errorCode'>>;

export function resolveGatewayRepairErrorText({ error, errorCode }: RepairAnswer): string {
  if (errorCode === OpenClawGatewayRepairErrorCode.Busy) return t('openClawRepairBusyError');
  if (errorCode === OpenClawGatewayRepairErrorCode.ConfigApplyPending)
    return t('openClawRepairConfigApplyPendingError');
  return error?.trim() || t('openClawRepairFailed');
}

function reportRepair(result: 'success' | 'failed', errorCode = 'unknown'): void {
  reportAnalytics({
    action: 'vudizizad_agent_engine_maintenance_action',
    actionType: 'repair_gateway_state',
    result,
    errorCode: result === 'failed' ? errorCode : undefined,
    source: 'cowork_engine_failure_overlay',
  });
}

/**
 * Shows what the user can do when the engine does not start. It stays mounted, hidden, during a retry so that it can
 * report the result.
 */
export function EngineFailureOverlay({ status }: { status: OpenClawEngineStatus }) {
  const [running, setRunning] = useState<'restart' | 'repair'>();
  const [repairError, setRepairError] = useState('');
  const isMissing = status.phase === OpenClawEnginePhase.NotInstalled;

  const run = async (what: 'restart' | 'repair', action: () => Promise<void>) => {
    if (running) return;
    setRunning(what);
    setRepairError('');
    await action();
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
      try {
        const result: { success: boolean } & RepairAnswer = await coworkService.repairOpenClawGatewayState();
        reportRepair(result.success ? 'success' : 'failed', result.errorCode);
        if (!result.success) setRepairError(resolveGatewayRepairErrorText(result));
      } catch (error) {
        console.error('[EngineFailureOverlay] Failed to repair gateway state:', error);
        reportRepair('failed');
        setRepairError(resolveGatewayRepairErrorText({ error: error instanceof Error ? error.message : undefined }));
      }
    });

  if (!hasEngineFailed(status)) return null;
  return (
    <section role="alert" className="mb-2 rounded-xl border border-danger/40 bg-surface-raised p-4">
      <h2 className="flex items-center gap-2 font-semibold">
        <CircleAlert size={16} aria-hidden="true" className="shrink-0 text-danger" />
        {resolveEngineStatusText(status)}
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
