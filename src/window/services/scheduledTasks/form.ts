/*
 * Converts between a scheduled task and the state of its edit form, and validates that state. A
 * stored schedule is read into a plan when the form opens, and the plan is written back as a
 * moment or a cron expression on saving. Validation has to come before building, because the
 * builders don't check their values. Date and time fields use NaN for what is missing, and the
 * checks are written so that NaN fails them.
 */
import { DeliveryMode, PayloadKind, ScheduleKind, SessionTarget, WakeMode } from '@shared/scheduledTasks/enums';
import type { ScheduledTask, ScheduledTaskInput, ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { type CronBuilder, DEFAULT_CRON_BUILDER, type TaskFormState } from './formState';
import { splitCronExpr } from './labels/cronFields';
import { type CronSchedule, formatCronExpr } from './labels/cronLabel';
import { DEFAULT_PLAN_INFO, type PlanInfo, scheduleToPlanInfo } from './labels/planInfo';
import { applyScheduledTaskTemplate, type ScheduledTaskTemplate } from './templates';

export const NO_CHANNEL = 'none';

export type TaskFormField = 'name' | 'payloadText' | 'modelId' | 'schedule' | 'notifyTo';
export type TaskFormErrors = Partial<Record<TaskFormField, string>>;

/** Returns what the form shows at first: a task, a template or the defaults. */
export function createScheduledTaskFormState(
  task: ScheduledTask | undefined,
  fallbackModelRef: string,
  template?: ScheduledTaskTemplate,
): TaskFormState {
  // `weekday` is dropped because the form state holds only the list `weekdays`.
  const { weekday, ...plan } = task ? planOf(task.schedule) : { ...DEFAULT_PLAN_INFO, planType: 'daily' as const };
  const cron = task?.schedule.kind === ScheduleKind.Cron ? task.schedule : undefined;
  const payload = task?.payload;
  const isReminder = payload?.kind === PayloadKind.SystemEvent;
  // Without a readable expression the builder starts at `0 9 * * *`, as a copy, so that editing
  // one form can't change the shared default. A reminder gets an empty model, and an agent task
  // whose model is blank gets the fallback.
  const form: TaskFormState = {
    ...plan,
    name: task?.name ?? '',
    description: task?.description ?? '',
    payloadText: payload ? (isReminder ? payload.text : payload.message) : '',
    notifyChannel: task?.delivery.channel ?? NO_CHANNEL,
    notifyTo: task?.delivery.to ?? '',
    notifyAccountId: task?.delivery.accountId,
    cronExpr: cron?.expr ?? '',
    cronTz: cron?.tz ?? '',
    cronMode: 'builder',
    cronBuilder: exprToCronBuilder(cron?.expr ?? '') ?? { ...DEFAULT_CRON_BUILDER },
    modelId: isReminder ? '' : (payload?.kind === PayloadKind.AgentTurn && payload.model?.trim()) || fallbackModelRef,
  };
  return template ? applyScheduledTaskTemplate(form, template) : form;
}

/** A plan that would lose a part of the schedule is shown as a cron expression instead. */
function planOf(schedule: ScheduledTaskSchedule): PlanInfo {
  const plan = scheduleToPlanInfo(schedule);
  if (schedule.kind !== ScheduleKind.Cron || plan.planType === 'advanced') return plan;
  // Writes the plan back and compares it with the stored text. If `5 * * * 1` is read as hourly,
  // it comes back as `5 * * * *`, which differs, so the task is shown as cron. `0 9 * * 1-5`
  // differs as well, since a weekly plan writes its days as a list.
  const again = buildScheduleInput({ ...plan, cronMode: 'expression', cronExpr: schedule.expr, cronTz: '' });
  // A time zone also rules out a simple plan, because only the cron branch writes one.
  const isSame = again.kind === ScheduleKind.Cron && again.expr === schedule.expr.trim() && !schedule.tz;
  return isSame ? plan : { ...plan, planType: 'cron' };
}

type ScheduleForm = Omit<PlanInfo, 'weekday' | 'cronExpr' | 'cronTz'> &
  Pick<TaskFormState, 'cronExpr' | 'cronTz' | 'cronMode'> & { cronBuilder?: CronBuilder };

/**
 * Expects a form that `checkTaskForm` accepts: an invalid date makes `toISOString` throw, and a
 * missing minute would be written into the expression as `NaN`.
 */
export function buildScheduleInput(form: ScheduleForm): ScheduledTaskSchedule {
  const { hour, minute, weekdays, monthDay } = form;
  const cron = (expr: string): ScheduledTaskSchedule => ({ kind: ScheduleKind.Cron, expr });
  switch (form.planType) {
    case 'once':
      // The fields are local time, while the stored text is in UTC.
      return { kind: ScheduleKind.At, at: momentOf(form).toISOString() };
    case 'hourly':
      return cron(`${minute} * * * *`);
    case 'weekly':
      // Sorts a copy, since `sort` would reorder the form's own array. Days 5 and 1 become `1,5`.
      return cron(`${minute} ${hour} * * ${[...weekdays].sort((a, b) => a - b).join(',')}`);
    case 'monthly':
      return cron(`${minute} ${hour} ${monthDay} * *`);
    case 'daily':
      return cron(`${minute} ${hour} * * *`);
    default: {
      // An empty zone is left out altogether instead of being stored as an empty string.
      const tz = form.cronTz.trim();
      return { kind: ScheduleKind.Cron, expr: cronExprOf(form), ...(tz && { tz }) };
    }
  }
}

/**
 * The form can't express an `advanced` schedule, such as an interval of 5000 ms with an anchor, so
 * the task's own schedule is passed on unchanged.
 */
export function buildTaskInput(form: TaskFormState, task?: ScheduledTask): ScheduledTaskInput {
  return {
    name: form.name.trim(),
    description: '',
    enabled: true,
    schedule: form.planType === 'advanced' && task ? task.schedule : buildScheduleInput(form),
    sessionTarget: SessionTarget.Isolated,
    wakeMode: WakeMode.Now,
    ...buildTaskContent(form, task),
  };
}

/** The part of a task that a wrong plan leaves alone. */
export function buildTaskContent(
  form: TaskFormState,
  task?: ScheduledTask,
): Pick<ScheduledTaskInput, 'payload' | 'delivery'> {
  // The kind of the payload follows the stored task, so a reminder stays a reminder and gets no
  // model. A new task is always an agent turn.
  const text = form.payloadText.trim();
  return {
    payload:
      task?.payload.kind === PayloadKind.SystemEvent
        ? { kind: PayloadKind.SystemEvent, text }
        : { kind: PayloadKind.AgentTurn, message: text, model: form.modelId },
    // The form shows no notification yet, so an existing one stays.
    ...(!task && { delivery: { mode: DeliveryMode.None } }),
  };
}

/** Returns a text for each field that can't be saved so. */
export function checkTaskForm(
  form: TaskFormState,
  { isReminder, isModelOffered }: { isReminder: boolean; isModelOffered(reference: string): boolean },
): TaskFormErrors {
  // Only faulty fields get a key, so an empty object means that the form can be saved. All fields
  // are checked in one pass so that the user sees every problem at once.
  const errors: TaskFormErrors = {};
  if (!form.name.trim()) errors.name = t('scheduledTasksFormValidationNameRequired');
  if (!form.payloadText.trim()) errors.payloadText = t('scheduledTasksFormValidationPromptRequired');
  // A missing model and one that is no longer offered get different texts. A reminder skips both
  // checks.
  if (!isReminder && !form.modelId.trim()) errors.modelId = t('scheduledTasksFormValidationModelRequired');
  else if (!isReminder && !isModelOffered(form.modelId)) {
    errors.modelId = t('scheduledTasksFormValidationModelUnavailable');
  }
  const schedule = checkSchedule(form);
  if (schedule) errors.schedule = schedule;
  return errors;
}

function checkSchedule(form: TaskFormState): string | undefined {
  const { planType, hour, minute, weekdays } = form;
  // This schedule isn't edited in the form, so there is nothing to check.
  if (planType === 'advanced') return undefined;
  if (planType === 'cron') {
    const expr = cronExprOf(form);
    if (!expr) return t('scheduledTasksFormValidationCronRequired');
    // Counts the fields only: `* * * *` has four and is refused.
    return splitCronExpr(expr) ? undefined : t('scheduledTasksFormCronInputHint');
  }
  if (planType === 'weekly' && weekdays.length === 0) return t('scheduledTasksFormValidationWeekdayRequired');
  // Phrased as "not within range" because comparisons with NaN are false. Asking for `hour < 0 ||
  // hour > 23` would let a missing time through.
  if (!(hour >= 0 && hour <= 23 && minute >= 0 && minute <= 59)) return t('scheduledTasksFormValidationTimeRequired');
  // Negated for the same reason: an incomplete date has the time NaN, which is not later than now,
  // and so counts as past.
  const isPast = planType === 'once' && !(momentOf(form).getTime() > Date.now());
  return isPast ? t('scheduledTasksFormValidationDatetimeFuture') : undefined;
}

export type CronPreview = { ok: true; label: string } | { ok: false };

/**
 * Returns undefined for empty text, so that an untouched field can be told apart from a wrong one.
 */
export function previewCron(expr: string): CronPreview | undefined {
  const text = expr.trim();
  if (!text) return undefined;
  if (!splitCronExpr(text)) return { ok: false };
  const schedule: CronSchedule = { kind: ScheduleKind.Cron, expr: text };
  return { ok: true, label: formatCronExpr(schedule) };
}

/**
 * The text is also used in builder mode if the caller passes no builder, which `ScheduleForm`
 * allows.
 */
export const cronExprOf = ({
  cronMode,
  cronBuilder,
  cronExpr,
}: Pick<ScheduleForm, 'cronMode' | 'cronBuilder' | 'cronExpr'>) =>
  cronMode === 'builder' && cronBuilder ? cronBuilderToExpr(cronBuilder) : cronExpr.trim();

export const cronBuilderToExpr = ({ minute, hour, dom, month, dow }: CronBuilder) =>
  [minute, hour, dom, month, dow].join(' ');

export function exprToCronBuilder(expr: string): CronBuilder | undefined {
  const fields = splitCronExpr(expr);
  if (!fields) return undefined;
  const [minute, hour, dom, month, dow] = fields;
  return { minute, hour, dom, month, dow };
}

/**
 * `Date` counts months from 0, hence the subtraction. Its parts are local time, and a day beyond
 * the month's end rolls over into the next month.
 */
const momentOf = ({ year, month, day, hour, minute, second }: Omit<PlanInfo, 'weekday'>) =>
  new Date(year, month - 1, day, hour, minute, second);

type PlanDate = Pick<PlanInfo, 'year' | 'month' | 'day'>;

/** Returns the value of a date field. */
export function dateToText({ year, month, day }: PlanDate): string {
  const pad = (value: number, length: number) => `${value}`.padStart(length, '0');
  // Testing the day is enough for a cleared field, because `textToDate` makes all three parts NaN
  // for empty text.
  return Number.isNaN(day) ? '' : `${pad(year, 4)}-${pad(month, 2)}-${pad(day, 2)}`;
}

/** The field has no text while its date is incomplete or impossible. It has to stay so, or it would lose what was typed. */
export function textToDate(text: string): PlanDate {
  // Empty text needs its own case: splitting it gives one empty part, and `Number('')` is 0, not
  // NaN.
  const [year = Number.NaN, month = Number.NaN, day = Number.NaN] = text ? text.split('-').map(Number) : [];
  return { year, month, day };
}

/** Fields that the text leaves out stay as they are. */
export function withTime<Time extends Pick<PlanInfo, 'hour' | 'minute' | 'second'>>(form: Time, text: string): Time {
  // An empty part becomes NaN here, as `Number` would make it 0 and set the hour to midnight.
  // `08:05` sets hour and minute and leaves the second alone.
  const [hour = Number.NaN, minute = Number.NaN, second = Number.NaN] = text
    .split(':')
    .map(part => (part ? Number(part) : Number.NaN));
  return {
    ...form,
    ...(!Number.isNaN(hour) && { hour }),
    ...(!Number.isNaN(minute) && { minute }),
    ...(!Number.isNaN(second) && { second }),
  };
}
