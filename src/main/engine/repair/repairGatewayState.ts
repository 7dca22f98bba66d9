/*
 * Gives the gateway a new start: disconnect the client, stop the gateway, move its configuration
 * aside, run the bootstrap again. Before any of this, `findRefusal` turns the request away if work
 * is running or configuration changes are still being applied. Once the repair itself has begun,
 * errors no longer reach the caller as exceptions but as a result with `success: false` and the
 * manager's current status.
 */
import {
  OpenClawEnginePhase,
  type OpenClawEngineStatus,
  OpenClawGatewayRepairErrorCode,
  type OpenClawGatewayRepairResult,
} from '@shared/openclawEngine/records';
import type { AttachedAdapter } from '../attachedAdapter';
import type { Bootstrap } from '../bootstrap';
import type { OpenClawEngineManager } from '../gateway/manager';
import { backupOpenClawConfig } from './configBackup';

const BUSY_ERROR = 'OpenClaw has active sessions or scheduled tasks. Stop them before repairing the gateway state.';

export interface RepairDeps {
  manager: OpenClawEngineManager;
  adapter: AttachedAdapter;
  bootstrap: Bootstrap;
  waitForOpenClawConfigApply(context: string): Promise<OpenClawEngineStatus | null>;
}

/** Moves the runtime's configuration aside and starts with a new one. Refuses while the gateway is working. */
export async function repairGatewayState(deps: RepairDeps): Promise<OpenClawGatewayRepairResult> {
  // Stands outside the `try`, so an error thrown during the checks rejects the whole call. Nothing
  // has been stopped or moved at this point.
  const refusal = await findRefusal(deps);
  if (refusal) return refusal;
  const { manager, adapter, bootstrap } = deps;
  const originalPath = manager.getConfigPath();
  try {
    console.log('[OpenClawRepair] starting gateway state repair.');
    await adapter.disconnectGatewayClient();
    await manager.stopGateway();
    // Has to follow the stop, so that the file is not moved away under a running gateway, and to
    // precede the bootstrap, which would otherwise find the old configuration.
    const { backupPath } = backupOpenClawConfig(originalPath);
    console.log(
      backupPath
        ? `[OpenClawRepair] backed up OpenClaw config to ${backupPath}.`
        : '[OpenClawRepair] no OpenClaw config file was present, continuing with regeneration.',
    );
    const status = await bootstrap.run({ reason: 'manual-repair' });
    // Spreading an undefined `backupPath` adds nothing, so the key is missing from the result if
    // there was no file to move.
    const result = { status, originalPath, ...(backupPath && { backupPath }) };
    // Stricter than `answerStatus` in `requests.ts`: `Ready` is not enough here, because a repair
    // is meant to end with a running gateway.
    if (status.phase === OpenClawEnginePhase.Running) {
      console.log('[OpenClawRepair] gateway state repair completed successfully.');
      return { success: true, ...result };
    }
    console.warn('[OpenClawRepair] gateway state repair completed but the gateway is not ready.');
    return { success: false, ...result, error: status.message || 'Failed to restart OpenClaw gateway after repair.' };
  } catch (error) {
    console.error('[OpenClawRepair] gateway state repair failed:', error);
    // An empty message, or a thrown value that is not an `Error`, leads to the general text below.
    const message = error instanceof Error ? error.message : '';
    return {
      success: false,
      status: manager.getStatus(),
      originalPath,
      error: message || 'Failed to repair OpenClaw gateway state.',
    };
  }
}

/** Called after every `await`, because work may have begun in the meantime. */
async function findRefusal(deps: RepairDeps): Promise<OpenClawGatewayRepairResult | null> {
  const { manager, adapter, bootstrap } = deps;
  // Only refusals carry `errorCode` and `recoverable`, which tells them apart from a repair that
  // was tried and failed.
  const refuse = (errorCode: OpenClawGatewayRepairErrorCode, status: OpenClawEngineStatus, error: string) => ({
    success: false,
    status,
    originalPath: manager.getConfigPath(),
    error,
    errorCode,
    recoverable: true,
  });
  // Null means that the repair may go on. The check is synchronous, so its answer holds only until
  // the next `await`.
  const refuseWhenBusy = (because: string) => {
    if (!adapter.hasActiveGatewayWorkloads()) return null;
    console.warn(`[OpenClawRepair] repair was blocked because gateway work ${because}.`);
    return refuse(OpenClawGatewayRepairErrorCode.Busy, manager.getStatus(), BUSY_ERROR);
  };

  const busy = refuseWhenBusy('is still running');
  if (busy) return busy;
  // A status means that changes are still being applied, null that there is nothing left to wait
  // for.
  const pending = await deps.waitForOpenClawConfigApply('manual OpenClaw repair');
  if (pending) {
    console.warn('[OpenClawRepair] repair was blocked while configuration changes are still applying.');
    const error = pending.message || 'OpenClaw is still applying configuration changes.';
    return refuse(OpenClawGatewayRepairErrorCode.ConfigApplyPending, pending, error);
  }
  const busyAfterWait = refuseWhenBusy('started during the check');
  // Ends the check in two cases: with the refusal if work has begun, or with null if no startup is
  // under way.
  if (busyAfterWait || !bootstrap.inFlight) return busyAfterWait;
  console.log('[OpenClawRepair] waiting for the current OpenClaw startup attempt to finish.');
  // Lets a running startup finish first, so the repair does not stop a gateway halfway through it.
  await bootstrap.inFlight;
  return refuseWhenBusy('started after startup finished');
}
