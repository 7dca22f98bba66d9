/*
 * Turns a stored schedule into the fields that the task form edits. A one-time schedule becomes a
 * local date and time, a cron expression is sorted into the simplest plan that its fields allow,
 * and anything else becomes 'advanced'. Each result starts from the defaults, so a field that the
 * plan doesn't use still has a value. The order of the cases matters, since each later one relies
 * on what the earlier ones ruled out.
 */
import { ScheduleKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { isWeekday, parseCommaSeparated, parseField, splitCronExpr } from './cronFields';

export type PlanType = 'once' | 'hourly' | 'daily' | 'weekly' | 'monthly' | 'cron' | 'advanced';

/** How the form shows a schedule. */
export interface PlanInfo {
  planType: PlanType;
  year: number;
  /** From 1. */
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
  weekday: number;
  /** Sunday is 0. */
  weekdays: number[];
  monthDay: number;
  cronExpr?: string;
  cronTz?: string;
}

/** The date is read each time, because a window can stay open for days. */
export const DEFAULT_PLAN_INFO: Readonly<Omit<PlanInfo, 'planType'>> = {
  // Spreading the defaults runs the getters, so a plan gets plain values from that moment and does
  // not change later.
  get year() {
    return new Date().getFullYear();
  },
  get month() {
    return new Date().getMonth() + 1;
  },
  get day() {
    return new Date().getDate();
  },
  hour: 9,
  minute: 0,
  second: 0,
  weekday: 1,
  // A new array on each read keeps a change to one plan's days out of the next plan.
  get weekdays() {
    return [1, 2, 3, 4, 5];
  },
  monthDay: 1,
};

/** Returns the closest plan. Not every plan says all that is in the schedule. */
export function scheduleToPlanInfo(schedule: ScheduledTaskSchedule): PlanInfo {
  // `localTime` comes last to replace the defaults; for an unreadable date it adds nothing, and
  // today at 09:00 remains.
  if (schedule.kind === ScheduleKind.At) return { ...DEFAULT_PLAN_INFO, planType: 'once', ...localTime(schedule.at) };
  const fields = schedule.kind === ScheduleKind.Cron ? splitCronExpr(schedule.expr) : undefined;
  if (schedule.kind !== ScheduleKind.Cron || !fields) return { ...DEFAULT_PLAN_INFO, planType: 'advanced' };
  const [minute, hour, monthDay] = fields.map(parseField);
  const weekdayText = fields[4];
  if (minute?.kind !== 'value') return { ...DEFAULT_PLAN_INFO, planType: 'advanced' };
  // The weekday is not looked at here: '5 * * * 1' becomes hourly at minute 5.
  if (hour?.kind === 'any' && monthDay?.kind === 'any') {
    return { ...DEFAULT_PLAN_INFO, planType: 'hourly', minute: minute.value };
  }
  if (hour?.kind !== 'value') return { ...DEFAULT_PLAN_INFO, planType: 'advanced' };

  const plan = { ...DEFAULT_PLAN_INFO, hour: hour.value, minute: minute.value };
  if (monthDay?.kind === 'any') {
    if (weekdayText === '*') return { ...plan, planType: 'daily' };
    const weekdays = readWeekdays(weekdayText);
    // `readWeekdays` never returns an empty list, so the first entry exists.
    if (weekdays) return { ...plan, planType: 'weekly', weekday: weekdays[0]!, weekdays };
  }
  if (monthDay?.kind === 'value' && weekdayText === '*') {
    return { ...plan, planType: 'monthly', monthDay: monthDay.value };
  }
  // The parsed time is not carried over: '0 8 * * 1-5' keeps hour 9 from the defaults, and the
  // expression holds the real one.
  return { ...DEFAULT_PLAN_INFO, planType: 'cron', cronExpr: schedule.expr, cronTz: schedule.tz };
}

function readWeekdays(text: string): number[] | undefined {
  const field = parseField(text);
  // '5,1,5' becomes [1, 5]. Any other kind of parsed field gives an empty list, which makes the
  // result undefined. Text that `parseField` can't read is tried as a comma-separated list.
  const weekdays =
    field?.kind === 'value'
      ? [field.value]
      : field?.kind === 'list'
        ? [...new Set(field.values)].sort((a, b) => a - b)
        : field
          ? []
          : parseCommaSeparated(text);
  return weekdays.length > 0 && weekdays.every(isWeekday) ? weekdays : undefined;
}

function localTime(at: string): Partial<PlanInfo> {
  const date = new Date(at);
  if (Number.isNaN(date.getTime())) return {};
  return {
    year: date.getFullYear(),
    month: date.getMonth() + 1,
    day: date.getDate(),
    hour: date.getHours(),
    minute: date.getMinutes(),
    second: date.getSeconds(),
  };
}
