import {
  buildScheduledReminderSystemMessage,
  cronRunMark,
  extractGatewayMessageText,
  noDeliveryMirrors,
  resolveOrCreateCronSession,
  type ShownRun,
  scheduleImConversationSyncAfterCronDelivery,
} from '@main/sync';
import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { isSilentReplyText } from '@shared/cowork/internalTraffic';
import { type CronEvent, CronFailure, CronStatus } from '@shared/runtime';
import { addRow } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { endTurn, failTurn } from '../run/endTurn';
import { describeOwnFailure } from '../run/runFailure';
import { openTurn } from '../run/turnOfEvent';
import { notifySessionsChanged } from '../sessions/broadcasts';
import { emit, memoryOf, type Turns } from '../turns';

/** Each scheduled job has one session for all its runs. A run is a turn there, unless another turn is at work. */

type EventOf<Action extends CronEvent['action']> = Extract<CronEvent, { action: Action }>;

/** A run whose history is not in the conversation of its job yet. */
export interface JobRun extends ShownRun {
  isOver: boolean;
}

export function handleCronEvent(turns: Turns, event: CronEvent): void {
  const { action, jobId, sessionKey } = event;
  console.debug('[OpenClawRuntime] received cron event:', { action, jobId, sessionKey });
  turns.services.getScheduledTasks().onCronEvent(event);
  if (event.action === 'started') jobRunBegins(turns, event);
  else jobRunEnds(turns, event);
}

function jobRunBegins(turns: Turns, { sessionKey, runId, job, message }: EventOf<'started'>): void {
  const run = rememberRun(turns, sessionKey, job.name);
  if (!run || turns.lines.has(run.sessionId)) return;
  const { sessionId } = run;
  const reminder = buildScheduledReminderSystemMessage(message);
  const type = reminder ? CoworkMessageType.System : CoworkMessageType.User;
  run.promptId = addRow(turns, sessionId, type, reminder ?? message, cronRunMark(sessionKey)).id;
  // That the user has stopped an earlier run says nothing about this one.
  Object.assign(memoryOf(turns, sessionId), { manuallyStopped: false, stoppedAt: undefined });
  openTurn(turns, sessionId, sessionKey, runId);
}

/** Returns undefined if no session shows the runs of this job. */
function rememberRun(turns: Turns, sessionKey: string, jobName: string): JobRun | undefined {
  const { store, services } = turns;
  const sessionId = resolveOrCreateCronSession(
    {
      store,
      getDefaultCwd: services.getDefaultCwd,
      resolveJobDelivery: jobId => services.getScheduledTasks().getJobDelivery(jobId),
      notifySessionsChanged: id => notifySessionsChanged(turns, id),
    },
    sessionKey,
    jobName,
  );
  if (!sessionId) return undefined;
  const run: JobRun = { sessionId, sessionKey, isOver: false };
  turns.jobRuns.set(sessionKey, run);
  return run;
}

function jobRunEnds(turns: Turns, event: EventOf<'finished'>): void {
  scheduleImConversationSyncAfterCronDelivery(
    {
      store: turns.store,
      mirrors: noDeliveryMirrors,
      syncSessionHistory: (id, key) => turns.historySync.syncSessionHistoryFromGateway(id, key),
      notifySessionsChanged: id => notifySessionsChanged(turns, id),
    },
    event,
  );
  const { sessionKey = '', job, status, error } = event;
  // The beginning may have been missed while the link was down.
  const run = turns.jobRuns.get(sessionKey) ?? rememberRun(turns, sessionKey, job.name);
  if (!run) return;
  run.isOver = true;
  const turn = turns.activeTurns.get(run.sessionId);
  if (turn?.sessionKey !== sessionKey) return void bringInJobRuns(turns, run.sessionId);
  // The run could not begin, or its last events were missed.
  if (status === CronStatus.Ok) turn.settlement.runEnded(turn.runId);
  else failJobRun(turns, run.sessionId, error);
}

/** Ends the turn of a run whose gateway is gone. */
export const jobRunBreaksOff = (turns: Turns, sessionId: string) =>
  failJobRun(turns, sessionId, CronFailure.Interrupted);

function failJobRun(turns: Turns, sessionId: string, reason = ''): void {
  failTurn(turns, sessionId, describeOwnFailure(turns, turns.services.getScheduledTasks().describeFailure(reason)));
}

/** Brings the history of finished runs into their conversation once no turn is at work there. */
export async function bringInJobRuns(turns: Turns, sessionId: string): Promise<void> {
  for (const [sessionKey, run] of [...turns.jobRuns]) {
    if (run.sessionId !== sessionId || !run.isOver) continue;
    if (turns.lines.has(sessionId)) return;
    // Removed first, so that it never comes in twice.
    turns.jobRuns.delete(sessionKey);
    if (!(await turns.historySync.syncCronRunHistory(run))) turns.jobRuns.set(sessionKey, run);
  }
}

/** Removes all that a run has shown if its last word is that there is nothing to tell. Returns false for other runs. */
export function hidesSilentRun(turns: Turns, { sessionId, sessionKey }: ActiveTurn, message: unknown): boolean {
  const run = turns.jobRuns.get(sessionKey);
  if (!run?.promptId || !isSilentReplyText(extractGatewayMessageText(message))) return false;
  const [prompt, ...rows] = turns.store.getSessionMessagesFrom(sessionId, run.promptId);
  // The user has taken part.
  if (!prompt || rows.some(({ type }) => type === CoworkMessageType.User)) return false;
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Completed,
    before() {
      for (const { id } of [prompt, ...rows]) {
        turns.throttle.forget(id);
        turns.store.deleteMessage(sessionId, id);
      }
    },
    tell() {
      emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Completed);
      notifySessionsChanged(turns, sessionId);
    },
  });
  run.promptId = undefined;
  return true;
}

/** Looks for runs that ended while the link was down. */
export async function lookForJobRuns(turns: Turns): Promise<void> {
  const client = turns.link.getGatewayClient();
  for (const [sessionKey, run] of turns.jobRuns) {
    const answer = await client
      ?.request<{ sessions?: { key?: string; hasActiveRun?: boolean }[] }>('sessions.list', {
        search: sessionKey,
        limit: 1,
      })
      .catch(error => console.warn('[OpenClawRuntime] a scheduled run could not be looked for:', error));
    if (!answer || answer.sessions?.some(({ hasActiveRun }) => hasActiveRun)) continue;
    run.isOver = true;
    void bringInJobRuns(turns, run.sessionId);
  }
}
