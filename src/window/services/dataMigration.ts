/*
 * Backs up and restores the program's data through the desktop bridge, one piece of work at a
 * time. The module keeps a single state object, which components read through a hook and which
 * both operations replace as they start and end. Its `running` field doubles as the lock between
 * them. The request helpers turn refusals and thrown errors into outcomes, so the operations can
 * go on to update the state, and an empty message stands for a cancelled run, which is neither
 * shown nor reported.
 */
import { reportAnalytics } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { useSyncExternalStore } from 'react';

/** Goes on when the settings are closed, so it is kept here. */
interface DataMigrationState {
  running?: 'backup' | 'restore';
  /** The last backup. */
  archive?: { path: string; sizeBytes: number };
}

export interface Outcome {
  success: boolean;
  message: string;
}

let state: DataMigrationState = {};
const listeners = new Set<() => void>();

/**
 * Needs a new object each time: React compares snapshots by identity, so a change made inside the
 * old one would not be drawn.
 */
function change(next: DataMigrationState): void {
  state = next;
  for (const listener of listeners) listener();
}

function listen(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useDataMigration = () => useSyncExternalStore(listen, () => state);

/** Returns nothing if the user cancels, or if the other work is not done yet. */
export async function backUpData(): Promise<Outcome | undefined> {
  // No await may come between this check and the change below, or two calls could both get
  // through.
  if (state.running) return undefined;
  // This also drops the previous archive, so a failed or cancelled backup leaves none behind.
  change({ running: 'backup' });
  const { archive, ...outcome } = await requestBackup();
  // The new object has no `running`, which releases the lock.
  change({ archive });
  if (!outcome.message) return undefined;
  report('backup_data', outcome.success, archive?.sizeBytes);
  return outcome;
}

/** After a success the program starts again, and the work counts as running until then. */
export async function restoreData(): Promise<Outcome | undefined> {
  if (state.running) return undefined;
  change({ ...state, running: 'restore' });
  const { isRestarting, ...outcome } = await requestRestore();
  // When a restart is due, `running` stays set and blocks both operations. After a refusal or a
  // cancellation without one, it is cleared and the user can try again.
  if (!isRestarting) change({ ...state, running: undefined });
  if (!outcome.message) return undefined;
  report('restore_data', outcome.success);
  return outcome;
}

async function requestBackup(): Promise<Outcome & Pick<DataMigrationState, 'archive'>> {
  const failed = (reason?: string) => ({ success: false, message: reason || t('openClawDataBackupFailed') });
  try {
    const answer = await window.desktopBridge.openclaw.dataMigration.backup();
    if (!answer.success) return failed(answer.error);
    const { canceled, path, sizeBytes = 0 } = answer;
    if (canceled) return { success: true, message: '' };
    // A success without a path still counts as one, but no archive is kept.
    return { success: true, message: t('openClawDataBackupSuccess'), archive: path ? { path, sizeBytes } : undefined };
  } catch (error) {
    return failed((error as Error).message);
  }
}

async function requestRestore(): Promise<Outcome & { isRestarting?: boolean }> {
  const failed = (reason?: string) => ({ success: false, message: reason || t('openClawDataMigrationFailed') });
  try {
    const answer = await window.desktopBridge.openclaw.dataMigration.restore();
    const { success, canceled, scheduledRestart: isRestarting, error } = answer;
    // The restart flag is passed on with a failure too, because it alone decides whether the lock
    // is released.
    if (!success) return { ...failed(error), isRestarting };
    return { success, isRestarting, message: canceled ? '' : t('openClawDataMigrationRestarting') };
  } catch (error) {
    // No restart flag is set here, so a request that throws releases the lock.
    return failed((error as Error).message);
  }
}

function report(actionType: 'backup_data' | 'restore_data', success: boolean, sizeBytes?: number): void {
  void reportAnalytics({
    action: 'vudizizad_agent_engine_maintenance_action',
    actionType,
    result: success ? 'success' : 'failed',
    errorCode: success ? undefined : 'unknown',
    sizeBytes,
  });
}
