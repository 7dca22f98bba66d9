/*
 * Checks when jobs come due, from the bare moments of a schedule up to the plan that also weighs
 * the job's state. The current time is passed in as a number, so most cases need no fake clock.
 * Expected moments are in UTC, while the cron expressions are meant in the zone given with them.
 */
import { CronRefusal } from '@shared/runtime';
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { expect, test, vi } from 'vitest';
import { refusalOf } from './jobInput';
import { nextRunOf } from './moments';
import { dueNow, passedOver, planNext, settled } from './plan';

const at = (text: string) => Date.parse(text);
const cron = (expr: string, tz = 'Europe/Berlin'): ScheduledTaskSchedule => ({ kind: 'cron', expr, tz });

/**
 * Feeds each moment back in as the new present, which also shows that a moment does not return
 * itself. The start is skipped, and null ends the sequence.
 */
function* momentsOf(schedule: ScheduledTaskSchedule, after: string): Generator<string> {
  for (let now: number | null = at(after); now !== null; now = nextRunOf(schedule, 0, now)) {
    if (now !== at(after)) yield new Date(now).toISOString().slice(0, 16);
  }
}

// In Berlin, 02:30 does not exist on 29 March 2026, so the job comes when the clock jumps to
// 03:00, which is 01:00 UTC. On 25 October 02:30 occurs twice, and just the first one counts, at
// 00:30 UTC.
test.each<[string, ScheduledTaskSchedule, string, string[]]>([
  ['a night without that time', cron('30 2 * * *'), '2026-03-28T12:00Z', ['2026-03-29T01:00', '2026-03-30T00:30']],
  ['a night that has it twice', cron('30 2 * * *'), '2026-10-24T12:00Z', ['2026-10-25T00:30', '2026-10-26T01:30']],
  ['two times a day', cron('30 2,14 * * *'), '2026-10-24T20:00Z', ['2026-10-25T00:30', '2026-10-25T13:30']],
  [
    'a change by half an hour',
    cron('0 9 * * *', 'Australia/Lord_Howe'),
    '2026-10-02T23:00Z',
    ['2026-10-03T22:00', '2026-10-04T22:00'],
  ],
  ['short months', cron('0 9 31 * *', 'UTC'), '2026-01-31T10:00Z', ['2026-03-31T09:00', '2026-05-31T09:00']],
  ['29 February', cron('0 9 29 2 *', 'UTC'), '2026-01-01T00:00Z', ['2028-02-29T09:00', '2032-02-29T09:00']],
  ['the weekend', cron('0 9 * * 6-0', 'UTC'), '2026-03-20T10:00Z', ['2026-03-21T09:00', '2026-03-22T09:00']],
  ['an interval', { kind: 'every', everyMs: 3_600_000 }, '2026-01-01T00:30Z', ['2026-01-01T01:00', '2026-01-01T02:00']],
  [
    'an interval that begins later',
    { kind: 'every', everyMs: 3_600_000, anchorMs: at('2026-01-02T00:10Z') },
    '2026-01-01T00:30Z',
    ['2026-01-02T00:10', '2026-01-02T01:10'],
  ],
  ['a moment without offset', { kind: 'at', at: '2026-01-02T10:00:00' }, '2026-01-01T00:00Z', ['2026-01-02T10:00']],
])('the moments of %s', (_, schedule, after, expected) => {
  const found: string[] = [];
  // `push` returns the new length, so this stops after two moments. A repeating schedule would
  // otherwise go on, while a single moment ends by itself.
  for (const moment of momentsOf(schedule, after)) if (found.push(moment) >= 2) break;
  expect(found).toEqual(expected);
});

test('a job without a zone follows the computer into another one', () => {
  const daily: ScheduledTaskSchedule = { kind: 'cron', expr: '0 9 * * *' };
  // At 10:00 UTC, 09:00 in Berlin (08:00 UTC) has passed and the next day is due. In New York it
  // is 14:00 UTC and still ahead. The same schedule is used twice, so a remembered zone would
  // show.
  const next = () => new Date(nextRunOf(daily, 0, at('2026-01-01T10:00Z'))!).toISOString().slice(0, 16);
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect(next()).toBe('2026-01-02T08:00');
  vi.stubEnv('TZ', 'America/New_York');
  expect(next()).toBe('2026-01-01T14:00');
  vi.unstubAllEnvs();
});

/**
 * Creation at 0 puts hourly moments on whole multiples of `HOUR`.
 */
const job = (schedule: ScheduledTaskSchedule, state = {}) => ({ enabled: true, schedule, createdAtMs: 0, state });
const hourly = (state = {}) => job({ kind: 'every', everyMs: 3_600_000 }, state);
const HOUR = 3_600_000;

test('a moment comes once, also if the clock is set back', () => {
  // The clock stands at 4.5 hours, but the moment at 5 is already settled, so 6 is next. A settled
  // time far in the future is disregarded below, or the job would be silent for years.
  expect(planNext(hourly({ settledUntilMs: 5 * HOUR }), 4.5 * HOUR)).toBe(6 * HOUR);
  // The clock was years ahead.
  expect(planNext(hourly({ settledUntilMs: 99_999 * HOUR }), 4.5 * HOUR)).toBe(5 * HOUR);
  expect(planNext({ ...hourly(), enabled: false }, 0)).toBeNull();
});

test('a reminder that was passed over by a wrong clock still comes, and one that has come does not', () => {
  const reminder = job({ kind: 'at', at: '2026-01-01T10:00Z' });
  // The wrong clock is four hours past the reminder, the right one an hour before it. `passedOver`
  // leaves the reminder open for the corrected clock, while `settled` closes it.
  const [right, wrong] = [at('2026-01-01T09:00Z'), at('2026-01-01T14:00Z')];
  expect(planNext({ ...reminder, state: passedOver(reminder, wrong) }, right)).toBe(at('2026-01-01T10:00Z'));
  expect(planNext({ ...reminder, state: settled(reminder, wrong) }, right)).toBeNull();
});

// The job was due at hour 5. One minute late is still on time, three minutes are not. After a
// week, the moment at hour 173 (5 + 168) is a minute old and on time, although earlier ones were
// missed.
test.each([
  ['none has come', 4 * HOUR, undefined],
  ['one has just come', 5 * HOUR + 60_000, { missed: false, onTime: true }],
  ['one has come too late', 5 * HOUR + 180_000, { missed: true, onTime: false }],
  ['a week has passed', 173 * HOUR + 60_000, { missed: true, onTime: true }],
])('%s', (_, now, due) => {
  expect(dueNow(hourly({ nextRunAtMs: 5 * HOUR }), now)).toEqual(due);
});

// The first row is well formed but matches no date; the next three fail as expressions, by too few
// fields, a nickname and an hour out of range. 999 lies just below the shortest interval.
test.each<[ScheduledTaskSchedule, string | undefined]>([
  [cron('0 0 30 2 *'), CronRefusal.NeverDue],
  [cron('0 0 * *'), CronRefusal.BadExpression],
  [cron('@daily'), CronRefusal.BadExpression],
  [cron('0 99 * * *'), CronRefusal.BadExpression],
  [cron('0 9 * * *', 'Mars/Olympus'), CronRefusal.UnknownZone],
  [{ kind: 'every', everyMs: 999 }, CronRefusal.ShortInterval],
  [{ kind: 'at', at: 'soon' }, CronRefusal.BadMoment],
  [cron('0 9 * * *'), undefined],
])('%j is refused: %s', (schedule, refusal) => {
  // Adds the fields that `refusalOf` needs to see, all of them valid, so that the schedule alone
  // decides the result.
  const whole = { ...job(schedule), id: 'a', name: 'A', sessionTarget: 'isolated', wakeMode: 'now', updatedAtMs: 0 };
  expect(refusalOf({ ...whole, payload: { kind: 'agentTurn', message: 'Go.' } })).toBe(refusal);
});
