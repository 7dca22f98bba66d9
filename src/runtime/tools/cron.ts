/*
 * Builds the tool through which an agent manages its scheduled tasks. A call first collects the
 * tasks of the calling agent, then checks what a run of a task may do, and only then passes the
 * change to the scheduler. Schedules go through `refusalOf` before they are added or changed, and
 * tasks are shown to the model by `inWords`, whose ids it needs for the other actions.
 */
import { isRecord } from '@shared/json';
import { type CronJob, CronRefusal, MAIN_AGENT_ID, RuntimeTool } from '@shared/runtime';
import { PayloadKind, ScheduleKind, SessionTarget, WakeMode } from '@shared/scheduledTasks/enums';
import type { Scheduler } from '../schedule/Scheduler';
import { failure, textResult } from './results';
import type { Tool, ToolContext } from './types';

const SHORTEST_INTERVAL_MS = 60_000;
const LISTED_RUNS = 10;

interface CronToolInput {
  action: 'add' | 'update' | 'list' | 'remove' | 'run' | 'runs';
  jobId?: string;
  job?: JobChanges;
}

interface JobChanges {
  name?: string;
  schedule?: Record<string, unknown>;
  message?: string;
  model?: string;
  enabled?: boolean;
}

/**
 * Shared piece of the schema; spread it to add a description, as changing it would change every
 * field that uses it.
 */
const text = { type: 'string' };

/** Lets the agent set up work for later. The user sees it on a page of its own. */
export const createCronTool = (scheduler: Scheduler): Tool => ({
  name: RuntimeTool.Cron,
  description:
    'Reminders and work at set times, which the user sees under "Scheduled tasks". Each run is a new conversation that ' +
    'knows nothing of this one: write whole paths, and all else it needs, into the message.',
  parameters: {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ['add', 'update', 'list', 'remove', 'run', 'runs'] },
      jobId: { ...text, description: 'For all but add and list' },
      job: {
        type: 'object',
        description: 'To add: name, schedule and message. To update: what changes',
        properties: {
          name: text,
          schedule: {
            type: 'object',
            description:
              '{"kind":"at","at":"2030-01-31T09:00:00+01:00"}, {"kind":"every","everyMs":3600000} or ' +
              '{"kind":"cron","expr":"0 9 * * 1-5"} with five fields in local time, or in the time zone "tz"',
            properties: {
              kind: { type: 'string', enum: Object.values(ScheduleKind) },
              at: text,
              everyMs: { type: 'integer' },
              expr: text,
              tz: text,
            },
            required: ['kind'],
          },
          message: { ...text, description: 'What the agent is told at that time' },
          model: { ...text, description: '<provider>/<model>, if the user wants another one' },
          enabled: { type: 'boolean' },
        },
      },
    },
    required: ['action'],
  },
  async run({ action, jobId, job = {} }: CronToolInput, context) {
    const own = jobsOf(scheduler, context.agentId);
    if (action === 'list') return textResult(own.map(inWords).join('\n') || 'There are no scheduled tasks.');
    // Otherwise "remind me each morning", read anew by each run, would make one more task every day.
    const currentJob = context.jobId;
    // In a run of task "a", `update` and `remove` with the id "a" pass, while "b" or no id is
    // refused. `add` and `run` are refused whatever the id, so a task can't start itself again.
    // Outside such a run `currentJob` is undefined and nothing is foreign. `list` has already
    // returned.
    const isForeign = currentJob !== undefined && (action === 'add' || action === 'run' || jobId !== currentJob);
    if (isForeign) return failure(`This is a run of the task ${currentJob}. It can only change or remove that one.`);

    if (action === 'add') {
      const refusal = refusalOf(job.schedule);
      if (refusal) return failure(refusal);
      // The agent comes from the context and not from the input, so a task can't be added in the
      // name of another agent.
      const added = scheduler.add({
        name: job.name,
        schedule: job.schedule,
        payload: payloadOf(job),
        sessionTarget: SessionTarget.Isolated,
        wakeMode: WakeMode.Now,
        agentId: context.agentId,
      });
      return textResult(`Added: ${inWords(added)}`);
    }
    // Searches only the agent's own tasks: the id of another agent's task is answered like one
    // that does not exist.
    const found = own.find(({ id }) => id === jobId);
    if (!found) return failure(`${CronRefusal.UnknownJob}. The action "list" gives their ids.`);
    switch (action) {
      case 'update': {
        const { name, schedule, enabled, message, model } = job;
        // An update may leave the schedule out, and then there is nothing to check; for `add` a
        // missing one is refused.
        const refusal = schedule && refusalOf(schedule);
        if (refusal) return failure(refusal);
        // Undefined if neither message nor model is given, so that an update of the name, say,
        // brings no new payload.
        const payload = message === undefined && model === undefined ? undefined : changedPayload(found, job);
        return textResult(`Changed: ${inWords(scheduler.update(found.id, { name, schedule, enabled, payload }))}`);
      }
      case 'remove':
        return removeJob(scheduler, found, currentJob);
      case 'run':
        // The reply does not depend on how the run goes; the action `runs` shows that later.
        scheduler.run(found.id);
        return textResult('It runs now. Its result goes to its own conversation.');
      case 'runs': {
        const { entries } = scheduler.logOf({ scope: 'job', id: found.id, limit: LISTED_RUNS });
        // An error takes precedence over the summary, of which only the first line is shown. Parts
        // that are missing or empty drop out together with their separator.
        const lines = entries.map(({ ts, status, error, summary }) =>
          [localTime(ts), status, error ?? summary?.split('\n', 1)[0]].filter(Boolean).join(' · '),
        );
        return textResult(lines.join('\n') || 'It has not run yet.');
      }
    }
  },
});

/**
 * A task without an agent counts as the main agent's. Disabled ones are included, and the limit is
 * lifted, so that a task that was switched off can still be found, and enabled or removed.
 */
const jobsOf = (scheduler: Scheduler, agentId: ToolContext['agentId']) =>
  scheduler
    .list({ includeDisabled: true, limit: Number.POSITIVE_INFINITY })
    .filter(job => (job.agentId ?? MAIN_AGENT_ID) === agentId);

function removeJob(scheduler: Scheduler, { id }: CronJob, currentJob?: string) {
  // Also the way for a call outside any task's run, where `currentJob` is undefined and equals no
  // id.
  if (id !== currentJob) return scheduler.remove(id).then(() => textResult('Removed.'));
  // Removing it would stop this very run before it has answered.
  scheduler.update(id, { enabled: false });
  return textResult('Switched off: this was its last run.');
}

/** Models like to leave out the offset, and then mean local time. */
function refusalOf(schedule: unknown): string | undefined {
  if (!isRecord(schedule)) return 'The schedule is missing.';
  const { kind, at, everyMs } = schedule;
  // Looks only at the ending: "2030-01-31T09:00:00" is refused, while "Z", "+01:00" and "+0100"
  // pass. A missing `at` becomes the text "undefined" and is refused too.
  if (kind === ScheduleKind.At && !/(Z|[+-]\d\d:?\d\d)$/i.test(String(at).trim())) {
    return 'The time needs an offset, such as 2030-01-31T09:00:00+01:00.';
  }
  // Written as a negated comparison because of NaN: a missing `everyMs` gives NaN, for which `>=`
  // is false, so it is refused. With `<` it would pass. Exactly 60,000 is allowed.
  if (kind === ScheduleKind.Every && !(Number(everyMs) >= SHORTEST_INTERVAL_MS)) {
    return 'The interval must be at least a minute.';
  }
  // Undefined means no objection. The expression of a cron schedule gets here unchecked.
  return undefined;
}

const payloadOf = ({ message, model }: JobChanges) => ({ kind: PayloadKind.AgentTurn, message, model });

/**
 * A system event keeps its kind and, without a new message, its old text; a given model is not
 * used for it. Other payloads are built from the changes alone.
 */
const changedPayload = ({ payload }: CronJob, changes: JobChanges) =>
  payload.kind === PayloadKind.SystemEvent
    ? { kind: payload.kind, text: changes.message ?? payload.text }
    : payloadOf(changes);

function inWords({ id, name, enabled, schedule, state }: CronJob): string {
  // A known next run is shown first. Without one, an enabled task counts as done, and a disabled
  // one as switched off.
  const next = state.nextRunAtMs ? `next run ${localTime(state.nextRunAtMs)}` : enabled ? 'done' : 'switched off';
  // The user reads the beginning of it in the conversation.
  return `${name} · ${next} · ${JSON.stringify(schedule)} · id ${id}`;
}

/**
 * The Swedish locale writes dates in the order year, month, day, as in "2030-01-31 09:00:00". The
 * time zone of this process is named with it, since the text itself has no offset.
 */
const localTime = (ms: number) =>
  `${new Date(ms).toLocaleString('sv-SE')} (${Intl.DateTimeFormat().resolvedOptions().timeZone})`;
