import {
  buildScheduledReminderSystemMessage,
  cronRunMark,
  extractGatewayMessageText,
  getCronRunHistorySessionKey,
  hasCronRunHistoryForSession,
  noDeliveryMirrors,
  resolveOrCreateCronSession,
  type ShownRun,
  scheduleImConversationSyncAfterCronDelivery,
} from '@main/sync';
import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { isSilentReplyText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { isCronSessionKey } from '@shared/cowork/sessionKeys';
import {
  type AnswerOf,
  type CronEvent,
  CronFailure,
  type CronRunLogEntry,
  CronStatus,
  type GatewayMethod,
  type ParamsOf,
} from '@shared/runtime';
import { addRow } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { endTurn, failTurn } from '../run/endTurn';
import { describeOwnFailure } from '../run/runFailure';
import { openTurn } from '../run/turnOfEvent';
import { notifySessionsChanged } from '../sessions/broadcasts';
import { resolveSessionIdBySessionKey } from '../sessions/sessionKeys';
import { emit, memoryOf, type Turns } from '../turns';

/** Each scheduled job has one session for all its runs. A run is a turn there, unless another turn is at work. */

const LATEST_RUNS = 20;
/** Enough to contain the last run. */
const LATEST_TEXTS = 100;

type EventOf<Action extends CronEvent['action']> = Extract<CronEvent, { action: Action }>;

/** A run whose history is not in the conversation of its job yet. */
export interface JobRun extends ShownRun {
  isOver: boolean;
  /** When the conversation was last used before. */
  usedAt?: number;
}

export function handleCronEvent(turns: Turns, event: CronEvent): void {
  const { action, jobId, sessionKey } = event;
  console.debug('[OpenClawRuntime] received cron event:', { action, jobId, sessionKey });
  turns.services.getScheduledJobs().onCronEvent(event);
  if (event.action === 'started') jobRunBegins(turns, event);
  else jobRunEnds(turns, event);
}

function jobRunBegins(turns: Turns, { sessionKey, runId, job, message }: EventOf<'started'>): void {
  const run = rememberRun(turns, sessionKey, job.name);
  if (!run || turns.lines.has(run.sessionId)) return;
  const { sessionId } = run;
  run.usedAt = turns.store.getSession(sessionId, 0)?.updatedAt;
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
      resolveJobDelivery: jobId => services.getScheduledJobs().getJobDelivery(jobId),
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
  failTurn(turns, sessionId, describeOwnFailure(turns, turns.services.getScheduledJobs().describeFailure(reason)));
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
      // Otherwise a task that looks for something each hour would always be at the top of the list.
      turns.store.updateSession(sessionId, { updatedAt: run.usedAt });
      emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Completed);
      notifySessionsChanged(turns, sessionId);
    },
  });
  run.promptId = undefined;
  return true;
}

/** Looks for runs that ended while the link was down, or with this program. Never throws. */
export async function lookForJobRuns(turns: Turns): Promise<void> {
  try {
    for (const run of turns.jobRuns.values()) if (!(await isAtWork(turns, run))) run.isOver = true;
    const { entries } = await askGateway(turns, 'cron.runs', { scope: 'all', limit: LATEST_RUNS });
    adoptMissedRuns(turns, entries.reverse());
  } catch (error) {
    console.warn('[OpenClawRuntime] could not look for scheduled runs that have ended unheard:', error);
  }
  const sessionIds = new Set([...turns.jobRuns.values()].map(({ sessionId }) => sessionId));
  for (const sessionId of sessionIds) void bringInJobRuns(turns, sessionId);
}

async function isAtWork(turns: Turns, { sessionKey }: JobRun): Promise<boolean> {
  const { sessions } = await askGateway(turns, 'sessions.list', { search: sessionKey, limit: 1 });
  return sessions.some(({ hasActiveRun }) => hasActiveRun);
}

/** Takes up runs whose history never came into their conversation: the link was down, or the program was killed. */
function adoptMissedRuns(turns: Turns, entries: CronRunLogEntry[]): void {
  const { User, Assistant, System } = CoworkMessageType;
  const rowsBySession = new Map<string, CoworkMessage[]>();
  for (const { sessionKey = '', runAtMs = 0, summary, error } of entries) {
    const sessionId = isCronSessionKey(sessionKey) && resolveSessionIdBySessionKey(turns, sessionKey);
    const session = sessionId && turns.store.getSession(sessionId, 0);
    if (!session || turns.jobRuns.has(sessionKey)) continue;
    const rows =
      rowsBySession.get(sessionId) ?? turns.store.getLatestTexts(sessionId, [User, Assistant, System], LATEST_TEXTS);
    rowsBySession.set(sessionId, rows);
    if (hasCronRunHistoryForSession(rows, sessionKey)) continue;
    const prompt = rows.find(({ metadata }) => getCronRunHistorySessionKey(metadata) === sessionKey);
    const since = rows.length < LATEST_TEXTS ? session.createdAt : rows[0]!.timestamp;
    // A run without any result was silent. Of earlier ones, the messages were not read.
    if (!prompt && (!(summary || error) || runAtMs < since)) continue;
    const failure = !summary && error ? turns.services.getScheduledJobs().describeFailure(error) : undefined;
    turns.jobRuns.set(sessionKey, { sessionId, sessionKey, promptId: prompt?.id, failure, isOver: true });
  }
}

function askGateway<Method extends GatewayMethod>(turns: Turns, method: Method, params: ParamsOf<Method>) {
  const client = turns.link.requireGatewayClient();
  return client.request<AnswerOf<Method>>(method, { ...params });
}
