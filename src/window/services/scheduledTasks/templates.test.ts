/*
 * Checks what a template changes in a filled-in form and what it leaves, using one template each
 * of the monthly, daily and weekly kind.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CRON_BUILDER, type TaskFormState } from './formState';
import { applyScheduledTaskTemplate, SCHEDULED_TASK_TEMPLATES } from './templates';

test('a template replaces name, prompt and plan, and leaves the other choices', () => {
  // A partial form is enough here, as the untouched fields are just copied.
  const form = {
    name: 'Mine',
    payloadText: 'My prompt',
    notifyChannel: 'feishu',
    modelId: 'p/m',
    weekdays: [2],
    monthDay: 3,
    cronExpr: '* * * * *',
    cronMode: 'expression',
  } as TaskFormState;
  // Picked by position, so a new order of the templates breaks this test.
  const [briefing, , , , health, admin] = SCHEDULED_TASK_TEMPLATES;
  const monthly = applyScheduledTaskTemplate(form, admin!);
  expect(monthly).toMatchObject({ notifyChannel: 'feishu', modelId: 'p/m', planType: 'monthly', monthDay: 25 });
  expect(monthly).toMatchObject({
    weekdays: [2],
    cronExpr: '',
    cronMode: 'builder',
    cronBuilder: DEFAULT_CRON_BUILDER,
  });
  expect(monthly.payloadText).not.toBe('My prompt');
  // A daily template names neither weekdays nor a day of the month, so the form's own [2] and 3
  // remain.
  expect(applyScheduledTaskTemplate(form, health!)).toMatchObject({ planType: 'daily', weekdays: [2], monthDay: 3 });
  expect(applyScheduledTaskTemplate(form, briefing!)).toMatchObject({ weekdays: [1, 2, 3, 4, 5], hour: 8, minute: 30 });
});
