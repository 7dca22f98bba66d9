import { CoworkBtwStatus } from '@shared/cowork/enums';
import { ClosedRuns } from '../run/closedRuns';
import { t } from '../texts';
import { emit, type Turns } from '../turns';

/** A side question without an answer yet. */
export interface PendingBtwRun {
  /** The id that the window chose. */
  readonly clientRunId: string;
  readonly sessionId: string;
  readonly sessionKey: string;
  readonly agentId: string;
  readonly question: string;
  /** Every id that the runtime may use for the run. */
  readonly gatewayRunIds: Set<string>;
  readonly createdAt: number;
  stopRequested: boolean;
  timeoutTimer?: NodeJS.Timeout;
}

/** The side questions of all sessions. Each session has at most one that is pending. */
export class SideQuestions {
  readonly pending = new Map<string, PendingBtwRun>();
  /** Late events of these runs must not be taken for events of a turn. */
  readonly settled = new ClosedRuns();

  find(runId: string): PendingBtwRun | undefined {
    for (const run of this.pending.values()) if (run.gatewayRunIds.has(runId)) return run;
    return undefined;
  }

  owns(runId: string): boolean {
    return this.find(runId) !== undefined || this.settled.isRecentlyClosedRunId(runId);
  }

  isPending(run: PendingBtwRun): boolean {
    return this.pending.get(run.sessionId) === run;
  }

  /** Ends a question without telling anybody. */
  forget(run: PendingBtwRun): void {
    clearTimeout(run.timeoutTimer);
    for (const runId of run.gatewayRunIds) this.settled.rememberRecentlyClosedRunId(runId, {});
    this.pending.delete(run.sessionId);
  }
}

type Outcome =
  | { status: typeof CoworkBtwStatus.Answered; answer: string }
  | { status: typeof CoworkBtwStatus.Failed; error: string }
  | { status: typeof CoworkBtwStatus.Stopped };

/** Tells the windows how a question has ended. Only its first ending counts. */
export function settleBtwRun({ events, sideQuestions }: Turns, run: PendingBtwRun, outcome: Outcome, reason: string) {
  if (!sideQuestions.isPending(run)) return;
  sideQuestions.forget(run);
  const { clientRunId: runId, sessionId, question, createdAt } = run;
  const log = outcome.status === CoworkBtwStatus.Failed ? console.warn : console.log;
  log(`[CoworkBtw] side question ${outcome.status}.`, { sessionId, runId, reason });
  emit(events, 'btwResult', sessionId, { runId, sessionId, question, createdAt, completedAt: Date.now(), ...outcome });
}

export function failBtwRun(turns: Turns, run: PendingBtwRun, error: string, reason: string): void {
  const text = error.trim() || t('coworkBtwFailed');
  settleBtwRun(turns, run, { status: CoworkBtwStatus.Failed, error: text }, reason);
}

/** Fails all questions, because their gateway can no longer be heard. */
export function failAllPendingBtwRuns(turns: Turns): void {
  for (const run of [...turns.sideQuestions.pending.values()]) {
    failBtwRun(turns, run, t('coworkBtwDisconnected'), 'gateway stopped');
  }
  turns.sideQuestions.settled.clear();
}

/**
 * Learns another id that the runtime uses for a question. Returns false if the id belongs to another run, and the
 * question has failed for it.
 */
export function addBtwRunId(turns: Turns, run: PendingBtwRun, runId: string): boolean {
  const { sideQuestions, sessionIdByRunId } = turns;
  if (!sideQuestions.isPending(run)) {
    sideQuestions.settled.rememberRecentlyClosedRunId(runId, {});
    return true;
  }
  const owner = sideQuestions.find(runId);
  if (sessionIdByRunId.has(runId) || (owner && owner !== run)) {
    failBtwRun(turns, run, t('coworkBtwInvalidResult'), 'gateway run id collided with another run');
    return false;
  }
  run.gatewayRunIds.add(runId);
  return true;
}
