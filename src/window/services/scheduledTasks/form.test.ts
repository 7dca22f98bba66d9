/*
 * Checks the way of a task through the form: a stored schedule becomes form state, and the state
 * becomes input for saving again. The main promise is that an edit elsewhere in the form leaves
 * the schedule as it was. Further tables cover new tasks and the fields that validation reports.
 */
import type { ScheduledTask, ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { expect, test } from 'vitest';
import { buildTaskInput, checkTaskForm, createScheduledTaskFormState, textToDate, withTime } from './form';

const cron = (expr: string, tz?: string): ScheduledTaskSchedule => ({ kind: 'cron', expr, ...(tz && { tz }) });
const task = (schedule: ScheduledTaskSchedule) =>
  ({
    name: 'Tea',
    description: '',
    schedule,
    payload: { kind: 'agentTurn', message: 'Go.', model: 'p/m' },
    delivery: { mode: 'announce', channel: 'feishu', to: 'x' },
  }) as ScheduledTask;
const form = (changes = {}) => ({
  ...createScheduledTaskFormState(undefined, 'p/m'),
  name: 'Tea',
  payloadText: 'Go.',
  ...changes,
});

// The first four would lose something as a simple plan, such as the Monday in `5 * * * 1` or the
// time zone, so they have to appear as `cron`. The interval has no fields in the form and passes
// through as `advanced`.
test.each<[ScheduledTaskSchedule, string]>([
  [cron('5 * * * 1'), 'cron'],
  [cron('0 9 * 12 *'), 'cron'],
  [cron('0 9 * * *', 'America/New_York'), 'cron'],
  [cron('0 9 * * 1-5'), 'cron'],
  [cron('0 9 * * 1,5'), 'weekly'],
  [cron('0 9 31 * *'), 'monthly'],
  [cron('*/15 * * * *'), 'advanced'],
  [{ kind: 'every', everyMs: 5_000, anchorMs: 7 }, 'advanced'],
  [{ kind: 'at', at: '2030-01-02T03:04:05.000Z' }, 'once'],
])('who only renames a task keeps its schedule %j, shown as "%s"', (schedule, planType) => {
  // The fallback model is empty, so the `p/m` expected below can only come from the task.
  const state = createScheduledTaskFormState(task(schedule), '');
  expect(state.planType).toBe(planType);
  const input = buildTaskInput({ ...state, name: 'Coffee' }, task(schedule));
  expect(input).toMatchObject({ name: 'Coffee', schedule, payload: { model: 'p/m' } });
  // Leaving the key out is what keeps the stored delivery; the form would otherwise overwrite it.
  expect(input).not.toHaveProperty('delivery');
});

test('a new task is saved with the plan that was chosen', () => {
  const scheduleOf = (changes: object) => buildTaskInput(form(changes)).schedule;
  // The days are given out of order to show that they are sorted in the expression.
  expect(scheduleOf({ planType: 'weekly', weekdays: [5, 1] })).toEqual(cron('0 9 * * 1,5'));
  expect(scheduleOf({ planType: 'daily', ...withTime({ hour: 1, minute: 2, second: 3 }, '08:05') })).toEqual(
    cron('5 8 * * *'),
  );
  expect(scheduleOf({ planType: 'cron', cronTz: ' Asia/Tokyo ' })).toEqual(cron('0 9 * * *', 'Asia/Tokyo'));
  // An empty time field must not reset the time to midnight.
  expect(withTime({ hour: 1, minute: 2, second: 3 }, '')).toEqual({ hour: 1, minute: 2, second: 3 });
});

// An emptied date yields NaN parts and has to fail just like a date in the past. The last row
// proves that the base form is valid, so each error comes from the change in its row.
test.each([
  [{ name: ' ', payloadText: '' }, ['name', 'payloadText']],
  [{ modelId: '' }, ['modelId']],
  [{ modelId: 'gone/m' }, ['modelId']],
  [{ planType: 'once', year: 2020 }, ['schedule']],
  [{ planType: 'once', ...textToDate('') }, ['schedule']],
  [{ planType: 'weekly', weekdays: [] }, ['schedule']],
  [{ planType: 'hourly', minute: Number.NaN }, ['schedule']],
  [{ planType: 'cron', cronMode: 'expression', cronExpr: '* * * *' }, ['schedule']],
  [{}, []],
])('the form with %j is wrong in %j', (changes, fields) => {
  const errors = checkTaskForm(form(changes), { isReminder: false, isModelOffered: reference => reference === 'p/m' });
  expect(Object.keys(errors)).toEqual(fields);
});
