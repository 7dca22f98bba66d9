/*
 * Carries a scheduled job through one run. The job and a run id give a session key, from which
 * `createJobRun` builds a `Run` holding the prompt and a note that nobody is watching. `wholeRun`
 * enters that run, waits for its end and reduces the outcome to a status with an error or a
 * summary.
 */
import { isSilentReplyText } from '@shared/cowork/internalTraffic';
import { errorText } from '@shared/errorText';
import { CronFailure, type CronJob, type CronRunLogEntry, CronStatus, MAIN_AGENT_ID, RunStatus } from '@shared/runtime';
import { PayloadKind, SessionTarget } from '@shared/scheduledTasks/enums';
import {
  CURRENT_TIME_PREFIX,
  SCHEDULED_REMINDER_PREFIX,
  SCHEDULED_REMINDER_RELAY_INSTRUCTION,
} from '@shared/scheduledTasks/reminderText';
import { UNWATCHED } from '../helpers/words';
import { Run, StopCause } from '../run/Run';
import type { Runs } from '../run/Runs';
import type { Services } from '../services';
import { agentIdOf } from '../sessions/sessions';

const SUMMARY_CHARS = 2_000;

export type JobRunEnd = Pick<CronRunLogEntry, 'status' | 'error' | 'summary' | 'deliveryError'>;

/** Each run has a session of its own, unless it is a reminder for the agent's main session. */
export function sessionKeyOf(
  { id, agentId = MAIN_AGENT_ID, sessionTarget, sessionKey }: CronJob,
  runId: string,
): string {
  // A reminder may name its own session; otherwise it goes to the main one of its agent.
  if (sessionTarget === SessionTarget.Main) return sessionKey ?? `agent:${agentId}:main`;
  // The job's `sessionKey` plays no part here. Job `tea` of agent `ops` in run `r1` gets
  // `agent:ops:cron:tea:run:r1`.
  return `agent:${agentId}:cron:${id}:run:${runId}`;
}

export function promptOf({ payload }: CronJob): string {
  // An agent's task goes out unchanged, as the run's note already tells the time. A reminder is
  // wrapped in instructions and carries the time itself.
  if (payload.kind === PayloadKind.AgentTurn) return payload.message;
  const reminder = `${SCHEDULED_REMINDER_PREFIX}\n\n${payload.text}\n\n${SCHEDULED_REMINDER_RELAY_INSTRUCTION}`;
  return `${reminder}\n${CURRENT_TIME_PREFIX} ${localTime()}`;
}

/** Throws if the agent is gone. */
export function createJobRun(job: CronJob, runId: string, sessionKey: string, { config, sessions }: Services): Run {
  // Taken from the key and not from the job, because a reminder's `sessionKey` may name another
  // agent than `agentId` does.
  const agentId = agentIdOf(sessionKey);
  const { list } = config.current.agents ?? {};
  // Without a configured list there is nothing to compare with, and the agent is accepted.
  if (list && !list.some(({ id }) => id === agentId)) throw new Error(`${CronFailure.AgentGone} ${agentId}`);
  const { model, timeoutSeconds } = job.payload.kind === PayloadKind.AgentTurn ? job.payload : {};
  // The main session is left alone, so that a reminder joins its current conversation and model.
  if (job.sessionTarget !== SessionTarget.Main) {
    // Just the first slash separates: `a/b/c` gives provider `a` and model `b/c`. A name without a
    // slash overrides nothing.
    const [provider, ...rest] = model?.split('/') ?? [];
    const chosen = rest.length > 0 ? { providerOverride: provider, modelOverride: rest.join('/') } : {};
    // The conversation of a run is found by the run's id.
    sessions.change(sessionKey, { sessionId: runId, ...chosen });
  }
  const request = { sessionKey, message: promptOf(job), idempotencyKey: runId, deliver: false };
  return new Run(runId, sessionKey, agentId, request, undefined, {
    note: unwatchedNote(`This is the scheduled task "${job.name}"`),
    jobId: job.id,
    timeoutSeconds,
  });
}

/** Resolves after the run's last event. Undefined if the program ends: the next start notes that. */
export async function wholeRun(create: () => Run, runs: Runs): Promise<JobRunEnd | undefined> {
  let run: Run;
  try {
    // The run is created in here, and not by the caller, so that a missing agent ends as a failed
    // run and not as an exception.
    run = create();
  } catch (error) {
    return { status: CronStatus.Error, error: errorText(error) };
  }
  runs.enter(run);
  await run.ended.promise;
  // A stop is looked at before the outcome, since its cause decides the status. Causes other than
  // shutdown and the user count as the time limit.
  if (run.stopped.aborted) {
    if (run.stopped.reason === StopCause.Shutdown) return undefined;
    if (run.stopped.reason === StopCause.User) return { status: CronStatus.Skipped, error: CronFailure.Stopped };
    return { status: CronStatus.Error, error: CronFailure.TimeLimit };
  }
  // A run may end without an outcome; it then counts as broken off.
  const { status, answer, error } = run.outcome ?? {};
  if (status !== RunStatus.Done) return { status: CronStatus.Error, error: error ?? CronFailure.BrokeOff };
  // An empty or silent answer is still a success, just without a summary.
  const isSilent = !answer || isSilentReplyText(answer);
  return { status: CronStatus.Ok, ...(!isSilent && { summary: answer.slice(0, SUMMARY_CHARS) }) };
}

/** Without the date, the agent could not know what "today" means. */
export const unwatchedNote = (subject: string) =>
  `${subject}, which began by itself on ${localTime()}. Nobody is watching.\n${UNWATCHED}`;

/**
 * Gives for example `Thursday, 2026-01-01 10:00 (Europe/Berlin)`.
 */
function localTime(now = new Date()): string {
  const weekday = now.toLocaleDateString('en-US', { weekday: 'long' });
  // This language writes dates as ISO 8601 does.
  const date = now.toLocaleString('sv-SE', { dateStyle: 'short', timeStyle: 'short' });
  return `${weekday}, ${date} (${Intl.DateTimeFormat().resolvedOptions().timeZone})`;
}
