/*
 * Puts schedules, moments, durations and waiting times into short texts in the window's language.
 * Schedule labels go by kind: cron is passed on, an interval gets its largest whole unit, and a
 * single run gets its date. The waiting text and the function that says when it changes share the
 * same units and rounding, so a change to one needs the same change in the other.
 */
import { ScheduleKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { getLanguage, t } from '@window/services/i18n';
import { formatCronExpr } from './cronLabel';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

export function formatScheduleLabel(schedule: ScheduledTaskSchedule): string {
  if (schedule.kind === ScheduleKind.Cron) return formatCronExpr(schedule);
  if (schedule.kind === ScheduleKind.Every)
    return `${t('scheduledTasksScheduleEvery')} ${intervalText(schedule.everyMs)}`;
  const date = new Date(schedule.at);
  const once = t('scheduledTasksFormScheduleModeAt');
  // An unreadable date still gets a label, without the moment.
  return Number.isNaN(date.getTime()) ? once : `${once} · ${formatDateTimeMinute(date)}`;
}

export function formatDateTimeMinute(date: Date): string {
  // Every language other than Chinese gets the US form.
  if (getLanguage() !== 'zh') {
    const time = { hour: 'numeric', minute: '2-digit', hour12: true } as const;
    return date.toLocaleString('en-US', { year: 'numeric', month: 'numeric', day: 'numeric', ...time });
  }
  // With 'h23' midnight is shown as 00 and not as 24.
  const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  return date.toLocaleString('zh-CN', { year: 'numeric', month: 'numeric', day: 'numeric', ...time });
}

export function formatElapsedDuration(ms: number): string {
  // NaN, infinite and negative input count as 0, and parts of a second are cut off: 999 ms gives
  // "0s".
  const seconds = Number.isFinite(ms) && ms > 0 ? Math.floor(ms / 1000) : 0;
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  // 3,725,000 ms is 62 whole minutes, so this gives "1h 02m"; the seconds are dropped from an hour
  // on.
  if (hours > 0) return `${hours}h ${`${minutes % 60}`.padStart(2, '0')}m`;
  return minutes > 0 ? `${minutes}m ${seconds % 60}s` : `${seconds}s`;
}

/** Returns null for a moment that has passed. */
export function formatNextRunRelative(nextRunAtMs: number | null, now = Date.now()): string | null {
  if (nextRunAtMs === null || nextRunAtMs <= now) return null;
  const ms = nextRunAtMs - now;
  const isChinese = getLanguage() === 'zh';
  if (ms < MINUTE_MS) return isChinese ? '不到 1 分钟后' : 'in < 1 min';
  const [unit, chinese, english] =
    ms < HOUR_MS ? [MINUTE_MS, '分钟', 'min'] : ms < DAY_MS ? [HOUR_MS, '小时', 'h'] : [DAY_MS, '天', 'd'];
  // The unit was chosen before rounding, so 59.67 minutes reads "60 min" and 23.6 hours reads "24
  // h".
  const count = Math.round(ms / (unit as number));
  return isChinese ? `${count} ${chinese}后` : `in ${count} ${english}`;
}

function intervalText(ms: number): string {
  if (!Number.isFinite(ms) || ms <= 0) return '-';
  // A larger unit is used only if it divides evenly: 36 hours stays "36" hours and does not become
  // 1.5 days.
  if (ms % DAY_MS === 0) return `${ms / DAY_MS} ${t('scheduledTasksFormIntervalDays')}`;
  if (ms % HOUR_MS === 0) return `${ms / HOUR_MS} ${t('scheduledTasksFormIntervalHours')}`;
  // 90 seconds rounds up to 2 minutes, and 20 seconds would round to 0, so the minimum of 1
  // applies.
  return `${Math.max(1, Math.round(ms / MINUTE_MS))} ${t('scheduledTasksFormIntervalMinutes')}`;
}

/** Returns when `formatNextRunRelative` gives another text. */
export function nextRunTextChangesAt(nextRunAtMs: number, now: number): number {
  const ms = nextRunAtMs - now;
  // Below a minute the text stays the same until the run is due, when it becomes null.
  if (ms < MINUTE_MS) return nextRunAtMs;
  const unit = ms < HOUR_MS ? MINUTE_MS : ms < DAY_MS ? HOUR_MS : DAY_MS;
  // The text rounds to whole units, and a smaller unit begins below one.
  const until = Math.max((Math.round(ms / unit) - 0.5) * unit, unit);
  // Halves round up, so the text still holds at exactly `until` and changes 1 ms later. With 5
  // minutes left that is 4.5 minutes before the run, plus 1 ms. With 30 hours left the text "1 d"
  // lasts until 24 hours remain, because hours begin below that.
  return nextRunAtMs - until + 1;
}
