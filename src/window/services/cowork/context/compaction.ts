/*
 * Runs a context compaction on request and shows its progress and outcome through the store. The
 * session is marked as compacting and a watchdog is armed before the request goes out. A good
 * answer updates the usage figures and adds a system message, while an error is shown as a toast.
 * The mark goes when the request settles or the watchdog fires, whichever is first. The watchdog
 * does not cancel the request, so a late answer is still handled.
 */
import { ContextCompactionMode, ContextCompactionStatus, CoworkSystemMessageKind } from '@shared/cowork/enums';
import { errorText } from '@shared/errorText';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { classifyError } from '../errors';
import { addSystemMessage, coworkActions } from '../sessionState';
import { handleContextUsageUpdate, refreshContextUsage } from './usage';

/** Longer than the main process's own limit, so it only fires when the end event was lost. */
const MANUAL_CONTEXT_COMPACTION_WATCHDOG_MS = 130_000;

/**
 * Holds one timer per session id; the entry goes when the timer fires or the request settles.
 */
const watchdogs = new Map<string, ReturnType<typeof setTimeout>>();

/** Compacts the context at the user's request. Returns true also when there was nothing to compact. */
export async function compactContext(sessionId: string): Promise<boolean> {
  const { compactContext: compact } = coworkBridge();
  if (!compact) {
    console.warn('[CoworkService] manual context compaction is unavailable.');
    return false;
  }
  console.log(`[CoworkService] manual context compaction started for session ${sessionId}.`);
  setCompacting(sessionId, true);
  watch(sessionId);
  try {
    const answer = await compact(sessionId);
    if (!answer?.success) {
      console.warn(
        `[CoworkService] manual context compaction failed for session ${sessionId}: ${answer?.error || 'Unknown error'}`,
      );
      // A failure without an error text is only logged.
      if (answer?.error) showErrorToast(classifyError(answer.error));
      return false;
    }
    const { compacted, usage } = answer;
    console.log(
      `[CoworkService] manual context compaction completed for session ${sessionId}, compacted=${compacted}.`,
    );
    // No notice is wanted here because tellOutcome reports the result. Storing the new count also
    // makes it the baseline, so a later update with the same count stays silent.
    if (usage) handleContextUsageUpdate(usage, false);
    else await refreshContextUsage(sessionId);
    tellOutcome(sessionId, compacted === true);
    return true;
  } catch (error) {
    console.warn(`[CoworkService] manual context compaction failed for session ${sessionId}:`, error);
    showErrorToast(errorText(error, 'Failed to compact context'));
    return false;
  } finally {
    // Runs for each return above as well, so neither a refusal nor an exception leaves the timer
    // or the mark behind.
    clearTimeout(watchdogs.get(sessionId));
    watchdogs.delete(sessionId);
    setCompacting(sessionId, false);
  }
}

function tellOutcome(sessionId: string, compacted: boolean): void {
  // The time in the id keeps the messages of separate compactions apart. When nothing was
  // compacted the status is Failed, although compactContext returns true.
  addSystemMessage(sessionId, {
    id: `context-compaction-manual-${sessionId}-${Date.now()}`,
    content: t(compacted ? 'coworkContextManualCompacted' : 'coworkContextManualCompactNoop'),
    metadata: {
      kind: CoworkSystemMessageKind.ContextCompaction,
      mode: ContextCompactionMode.Manual,
      status: compacted ? ContextCompactionStatus.Completed : ContextCompactionStatus.Failed,
      compacted,
    },
  });
}

/** The session takes no turns while it is compacting, so this state must always end. */
function watch(sessionId: string): void {
  // Starting again for the same session replaces its timer, so the full 130 seconds count from the
  // latest start.
  clearTimeout(watchdogs.get(sessionId));
  const clearStaleState = () => {
    console.warn(`[CoworkService] manual context compaction watchdog cleared stale state for session ${sessionId}.`);
    watchdogs.delete(sessionId);
    setCompacting(sessionId, false);
  };
  watchdogs.set(sessionId, setTimeout(clearStaleState, MANUAL_CONTEXT_COMPACTION_WATCHDOG_MS));
}

function setCompacting(sessionId: string, compacting: boolean): void {
  store.dispatch(coworkActions.setContextCompacting({ sessionId, compacting }));
}
