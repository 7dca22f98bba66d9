/*
 * Draws the choice of when a task runs, with the fields that the chosen plan needs. What is on
 * view follows from planType alone, and CronFields takes over for cron. The values live in the
 * form of the owner, which gets each edit as a partial change and passes the merged form back. The
 * plan has a single error, shown beneath all of its fields.
 */
import type { ScheduledTaskSchedule } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { dateToText, textToDate, withTime } from '@window/services/scheduledTasks/form';
import type { TaskFormState } from '@window/services/scheduledTasks/formState';
import type { PlanType } from '@window/services/scheduledTasks/labels/planInfo';
import { formatScheduleLabel } from '@window/services/scheduledTasks/labels/scheduleLabel';
import type { TextKey } from '@window/texts';
import { classNames, Field, Select, TextInput } from '@window/widgets';
import { CircleAlert } from 'lucide-react';
import { CronFields } from './CronFields';

/**
 * In the order of the menu. The type 'advanced' is left out, because it stands only for a stored
 * schedule and can't be chosen afresh.
 */
const PLANS = [
  { value: 'once', label: 'scheduledTasksFormPlanOnce' },
  { value: 'hourly', label: 'scheduledTasksFormPlanHourly' },
  { value: 'daily', label: 'scheduledTasksFormPlanDaily' },
  { value: 'weekly', label: 'scheduledTasksFormPlanWeekly' },
  { value: 'monthly', label: 'scheduledTasksFormPlanMonthly' },
  { value: 'cron', label: 'scheduledTasksFormPlanCron' },
] as const satisfies { value: PlanType; label: TextKey }[];

/** From Sunday. */
const WEEKDAY_KEYS = [
  'scheduledTasksFormWeekSun',
  'scheduledTasksFormWeekMon',
  'scheduledTasksFormWeekTue',
  'scheduledTasksFormWeekWed',
  'scheduledTasksFormWeekThu',
  'scheduledTasksFormWeekFri',
  'scheduledTasksFormWeekSat',
] as const satisfies TextKey[];

/**
 * The numbers are those kept in form.weekdays and the indexes of WEEKDAY_KEYS, where 0 is Sunday.
 * Only the drawing order differs: Sunday comes last.
 */
const MONDAY_FIRST = [1, 2, 3, 4, 5, 6, 0];
/**
 * A later day is missing from some month, so it brings up the note on short months: 28 gives no
 * note, 29 does because of February.
 */
const LAST_DAY_OF_ALL_MONTHS = 28;
/**
 * A time input takes 09:05 but not 9:5. NaN, which an emptied minute leaves in the form, stays
 * 'NaN' and makes no valid time, so such an input shows as empty.
 */
const twoDigits = (value: number) => `${value}`.padStart(2, '0');

interface PlanFieldsProps {
  form: TaskFormState;
  /** The stored one. Some can't be shown as a plan. */
  schedule?: ScheduledTaskSchedule;
  /**
   * Concerns the plan as a whole, not one of its fields.
   */
  error?: string;
  /**
   * Carries the changed fields alone. TaskForm looks at the first key to tell which error to
   * clear, and keys from here count as the schedule.
   */
  onChange(changes: Partial<TaskFormState>): void;
}

/**
 * A new plan type is sent by itself, so the hour, minute, weekdays and day of the month stay in
 * the form and are there again when the user comes back to a plan that shows them. The minute is
 * shared between the hourly field and the time field. A time that was typed also sets the seconds
 * to 0, while an emptied one leaves them alone, since spreading '' adds nothing.
 */
export function PlanFields({ form, schedule, error, onChange }: PlanFieldsProps) {
  const { planType, hour, minute, monthDay } = form;
  // Gives the select an entry for its value when the stored schedule fits none of the plans. The
  // entry goes from the list as soon as another plan is chosen.
  const stored = planType === 'advanced' && schedule ? [{ value: planType, label: formatScheduleLabel(schedule) }] : [];
  const options = [...stored, ...PLANS.map(({ value, label }) => ({ value, label: t(label) }))];
  // Hourly needs only a minute, cron has its own fields, and an advanced schedule is shown by its
  // label alone.
  const hasTime = planType === 'once' || planType === 'daily' || planType === 'weekly' || planType === 'monthly';
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-end gap-3">
        <Field label={t('scheduledTasksFormPlan')}>
          <Select<PlanType>
            label={t('scheduledTasksFormPlan')}
            value={planType}
            options={options}
            onChange={chosen => onChange({ planType: chosen })}
            className="w-44"
          />
        </Field>
        {planType === 'once' && (
          <Field label={t('scheduledTasksFormDate')}>
            <TextInput
              type="date"
              value={dateToText(form)}
              onChange={({ target }) => onChange(textToDate(target.value))}
            />
          </Field>
        )}
        {planType === 'monthly' && (
          <Field label={t('scheduledTasksFormMonthDay')}>
            <Select
              label={t('scheduledTasksFormMonthDay')}
              value={`${monthDay}`}
              options={Array.from({ length: 31 }, (_, index) => ({ value: `${index + 1}`, label: `${index + 1}` }))}
              onChange={chosen => onChange({ monthDay: Number(chosen) })}
            />
          </Field>
        )}
        {hasTime && (
          <Field label={t('scheduledTasksFormTime')}>
            <TextInput
              type="time"
              value={`${twoDigits(hour)}:${twoDigits(minute)}`}
              onChange={({ target }) =>
                onChange({ ...withTime(form, target.value), ...(target.value && { second: 0 }) })
              }
            />
          </Field>
        )}
        {planType === 'hourly' && (
          <Field label={t('scheduledTasksFormMinute')}>
            <TextInput
              type="number"
              min={0}
              max={59}
              value={Number.isNaN(minute) ? '' : minute}
              onChange={({ target }) => onChange({ minute: target.valueAsNumber })}
              className="w-24"
            />
          </Field>
        )}
      </div>
      {planType === 'weekly' && (
        <fieldset className="flex flex-wrap gap-1.5" aria-label={t('scheduledTasksFormWeekdays')}>
          {MONDAY_FIRST.map(weekday => (
            <DayButton
              key={weekday}
              label={t(WEEKDAY_KEYS[weekday]!)}
              isChosen={form.weekdays.includes(weekday)}
              onToggle={isChosen =>
                onChange({
                  weekdays: isChosen ? [...form.weekdays, weekday] : form.weekdays.filter(other => other !== weekday),
                })
              }
            />
          ))}
        </fieldset>
      )}
      {planType === 'monthly' && monthDay > LAST_DAY_OF_ALL_MONTHS && (
        <p className="text-small text-text-muted">{t('scheduledTasksFormShortMonths')}</p>
      )}
      {planType === 'cron' && <CronFields form={form} onChange={onChange} />}
      {error && (
        <p role="alert" className="flex items-center gap-1.5 text-small text-danger">
          <CircleAlert size={14} />
          {error}
        </p>
      )}
    </div>
  );
}

interface DayButtonProps {
  label: string;
  isChosen: boolean;
  /**
   * Gets the state wanted after the click. With weekdays [1, 3], pressing Tuesday passes true and
   * gives [1, 3, 2], in the order of the clicks; pressing Monday then passes false and gives [3,
   * 2].
   */
  onToggle(isChosen: boolean): void;
}

/**
 * The type has to be "button": inside the task's form a plain button would submit it. The pressed
 * state comes from the form, so it changes only once the owner has taken the new weekdays.
 */
const DayButton = ({ label, isChosen, onToggle }: DayButtonProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={() => onToggle(!isChosen)}
    className={classNames(
      'h-8 min-w-11 rounded-lg border px-2 transition-colors',
      isChosen ? 'border-primary bg-primary text-primary-foreground' : 'text-text-secondary hover:bg-surface-hover',
    )}
  >
    {label}
  </button>
);
