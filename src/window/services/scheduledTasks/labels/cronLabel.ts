/*
 * Turns a cron expression into a short text in the user's language. Common shapes, such as
 * intervals and a fixed time by day, week or month, get a phrase of their own. As soon as a field
 * doesn't fit one of them, the whole expression goes to the cronstrue library, so a label doesn't
 * silently drop a condition it can't word. The time zone is added at the end, whichever way the
 * text was made.
 */
import type { ScheduleKind } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { getLanguage, t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import cronstrue from 'cronstrue';
import 'cronstrue/locales/zh_CN';
import { type CronField, isWeekday, parseCommaSeparated, parseField, splitCronExpr } from './cronFields';

export type CronSchedule = Extract<ScheduledTaskSchedule, { kind: typeof ScheduleKind.Cron }>;

/** From Sunday. */
const WEEKDAY_NAMES = [
  'scheduledTasksWeekdaySun',
  'scheduledTasksWeekdayMon',
  'scheduledTasksWeekdayTue',
  'scheduledTasksWeekdayWed',
  'scheduledTasksWeekdayThu',
  'scheduledTasksWeekdayFri',
  'scheduledTasksWeekdaySat',
] as const satisfies TextKey[];

const dayName = (day: number) => t(WEEKDAY_NAMES[day]!);
const twoDigits = (value: number) => `${value}`.padStart(2, '0');

/** Names the time zone, because a time alone is taken for one of this machine. */
export const formatCronExpr = ({ expr, tz }: CronSchedule) => describeCron(expr) + (tz ? ` (${tz})` : '');

function describeCron(expr: string): string {
  const texts = splitCronExpr(expr);
  // The weekday stays as text, because `parseField` can't read mixed lists such as `1-3,5`;
  // `weekdaysLabel` deals with those.
  const [minute, hour, monthDay, month] = texts?.map(parseField) ?? [];
  if (!texts || !minute || !hour || !monthDay || !month) return fallbackCron(expr);
  const weekday = texts[4];
  const isDaily = monthDay.kind === 'any' && month.kind === 'any';
  if (isDaily && weekday === '*') {
    const interval = intervalLabel(minute, hour);
    if (interval) return interval;
  }

  // From here on there is one time of day, so `0 9,18 * * *` leaves for the fallback.
  if (minute.kind !== 'value' || hour.kind !== 'value') return fallbackCron(expr);
  const time = `${twoDigits(hour.value)}:${twoDigits(minute.value)}`;
  if (isDaily) {
    const days = weekday === '*' ? t('scheduledTasksCronEveryDay') : weekdaysLabel(weekday);
    return days ? t('scheduledTasksCronAtTime', { schedule: days, time }) : fallbackCron(expr);
  }
  // Only a single day in every month has a phrase. `0 9 31 * *` passes, but `0 9 * 12 *` doesn't,
  // as it names a month.
  if (monthDay.kind !== 'value' || month.kind !== 'any' || weekday !== '*') return fallbackCron(expr);
  return t('scheduledTasksCronAtMonthDay', { schedule: t('scheduledTasksCronEveryMonth'), day: monthDay.value, time });
}

/** Describes any expression, though less naturally. */
function fallbackCron(expr: string): string {
  // cronstrue throws on an expression it can't read. The raw text is shown then, so a bad
  // expression can't break the view that lists it.
  try {
    const locale = getLanguage() === 'zh' ? 'zh_CN' : 'en';
    return cronstrue.toString(expr, { locale, use24HourTimeFormat: true });
  } catch {
    return `Cron · ${expr}`;
  }
}

function intervalLabel(minute: CronField, hour: CronField): string | undefined {
  if (minute.kind === 'step' && hour.kind === 'any') {
    if (minute.step === 1) return t('scheduledTasksCronEveryMinute');
    return t('scheduledTasksCronEveryNMinutes', { n: minute.step });
  }
  // A minute of `*` or a list has no phrase here; returning undefined lets the caller try the
  // other shapes.
  if (minute.kind !== 'value') return undefined;
  if (hour.kind === 'any') return t('scheduledTasksCronEveryHourAtMinute', { min: twoDigits(minute.value) });
  if (hour.kind !== 'step') return undefined;
  return hour.step === 1 ? t('scheduledTasksCronEveryHour') : t('scheduledTasksCronEveryNHours', { n: hour.step });
}

function weekdaysLabel(text: string): string | undefined {
  const field = parseField(text);
  // These two go before the general range, which would name only the first and last day.
  if (text === '1-5') return t('scheduledTasksCronWeekdays');
  if (text === '6-0') return t('scheduledTasksCronWeekends');
  if (field?.kind === 'range') {
    const { from, to } = field;
    return isWeekday(from) && isWeekday(to) ? `${dayName(from)}-${dayName(to)}` : undefined;
  }
  // Mixed lists are expanded, so `1-3,5` becomes 1, 2, 3 and 5. An unreadable part makes the list
  // empty, which the next check turns into undefined.
  const days =
    field?.kind === 'value' ? [field.value] : field?.kind === 'list' ? field.values : parseCommaSeparated(text);
  // A 7 is refused here, because `WEEKDAY_NAMES` ends at 6; the caller then uses the fallback.
  if (days.length === 0 || !days.every(isWeekday)) return undefined;
  if (days.join() === '1,2,3,4,5') return t('scheduledTasksCronWeekdays');
  // In Chinese, 0 is sorted as 7, so `0,1` reads Monday, Sunday. Otherwise the written order
  // stays.
  const isChinese = getLanguage() === 'zh';
  // A Chinese week ends with Sunday.
  const ordered = isChinese ? [...days].sort((a, b) => (a || 7) - (b || 7)) : days;
  return t('scheduledTasksCronEveryWeek') + ordered.map(dayName).join(isChinese ? '、' : ', ');
}
