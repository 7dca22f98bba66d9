import { ScheduleKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { Cron } from 'croner';

/** With this rule, a time that a day skips or repeats comes once, also if the expression names several hours. */
const OPTIONS = { mode: '5-part', fixedTimeRule: 'no-wildcard', paused: true } as const;

/** Later ones are no dates. */
export const LAST_MOMENT = 8_640_000_000_000_000;

/** Returns the next time of a cron expression, in local time unless a zone is given. Undefined if there is none. */
export function nextMoment(expression: string, after: Date, timezone?: string): Date | undefined {
  try {
    return readExpression(expression, timezone)?.nextRun(after) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Returns undefined unless there are five fields. The library would also accept dates and names such as "@daily". */
export function readExpression(expression: string, timezone?: string): Cron | undefined {
  const fields = expression.trim().split(/\s+/);
  if (fields.length !== 5) return undefined;
  // "6-0" is the weekend, but the library only knows rising ranges.
  const weekdays = fields[4]!.replace(/-0(?=$|[,/])/g, '-7');
  return new Cron([...fields.slice(0, 4), weekdays].join(' '), { ...OPTIONS, ...(timezone && { timezone }) });
}

/** Returns the first moment later than `after`, or null. Intervals are counted from the creation of the job. */
export function nextRunOf(schedule: ScheduledTaskSchedule, createdAtMs: number, after: number): number | null {
  if (schedule.kind === ScheduleKind.Cron) {
    return nextMoment(schedule.expr, new Date(after), schedule.tz)?.getTime() ?? null;
  }
  if (schedule.kind === ScheduleKind.At) {
    const moment = readMoment(schedule.at);
    return moment > after ? moment : null;
  }
  const { everyMs, anchorMs = createdAtMs } = schedule;
  const next = anchorMs + Math.max(0, Math.floor((after - anchorMs) / everyMs) + 1) * everyMs;
  return next <= LAST_MOMENT ? next : null;
}

/** Returns NaN for a text that is no date. Without an offset, it is in UTC. */
export function readMoment(text: string): number {
  const hasOffset = /(Z|[+-]\d\d:?\d\d)$/i.test(text.trim());
  const hasTime = text.includes(':');
  return Date.parse(hasOffset || !hasTime ? text.trim() : `${text.trim()}Z`);
}
