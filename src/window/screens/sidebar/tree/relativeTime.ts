/*
 * Turns a timestamp into an age in a single unit, rounded down. ageOf picks count and unit, and
 * the exported function words them twice in the current language.
 */
import { getLanguage, t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

const CalendarUnit = { DaysPerWeek: 7, DaysPerMonth: 30, MonthsPerYear: 12 } as const;

type Age = [count: number, unit: Intl.RelativeTimeFormatUnit, compactKey: TextKey];

function ageOf(time: number, now: number): Age {
  const isTime = Number.isFinite(time) && time > 0;
  // Future and invalid times count as now, and now counts as one minute: 59 seconds floor to 0 and
  // become 1.
  const minutes = Math.max(1, Math.floor(Math.max(0, now - (isTime ? time : now)) / 60_000));
  // Sixty is included, so 60 minutes stay minutes and 61 become 1 hour.
  if (minutes <= 60) return [minutes, 'minute', 'myAgentSidebarMinuteShort'];
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return [hours, 'hour', 'myAgentSidebarHourShort'];
  const days = Math.floor(hours / 24);
  if (days < CalendarUnit.DaysPerWeek) return [days, 'day', 'myAgentSidebarDayShort'];
  if (days < CalendarUnit.DaysPerMonth) {
    return [Math.floor(days / CalendarUnit.DaysPerWeek), 'week', 'myAgentSidebarWeekShort'];
  }
  // Months have 30 days, so 359 days give 11 months, and 360 give 12, which is 1 year.
  const months = Math.floor(days / CalendarUnit.DaysPerMonth);
  if (months < CalendarUnit.MonthsPerYear) return [months, 'month', 'myAgentSidebarMonthShort'];
  return [Math.floor(months / CalendarUnit.MonthsPerYear), 'year', 'myAgentSidebarYearShort'];
}

/** How long ago a time was: short for the row, in words for its tooltip. */
export function formatAgentTaskRelativeTime(time: number, now = Date.now()): { compact: string; full: string } {
  const [count, unit, compactKey] = ageOf(time, now);
  const format = new Intl.RelativeTimeFormat(getLanguage());
  // The negative count puts the words in the past.
  return { compact: t(compactKey, { count }), full: format.format(-count, unit) };
}
