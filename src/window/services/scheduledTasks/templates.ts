/*
 * Offers ready-made tasks and fills the form from one of them. The list is built once from short
 * entries, with text keys derived from each template's name, and texts are translated only when a
 * template is applied. Applying gives a new form and leaves the old form and the template
 * unchanged. The plan is reset as a whole, so nothing of an earlier cron expression lingers.
 */
import type { ValueOf } from '@shared/valueOf';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import type { TaskFormState } from './formState';
import { DEFAULT_CRON_BUILDER } from './formState';

/**
 * The key names are also part of the text keys that `template` builds, so renaming 'TechBriefing'
 * means renaming its four texts. The values can differ from them freely.
 */
export const ScheduledTaskTemplateId = {
  TechBriefing: 'tech-briefing',
  WorkdayWrap: 'workday-wrap',
  MeetingPrep: 'meeting-prep',
  WeeklyReport: 'weekly-report',
  ProjectHealth: 'project-health',
  MonthlyAdmin: 'monthly-admin',
} as const;
export type ScheduledTaskTemplateId = ValueOf<typeof ScheduledTaskTemplateId>;

export const ScheduledTaskTemplateIcon = {
  Newspaper: 'newspaper',
  Briefcase: 'briefcase',
  Calendar: 'calendar',
  Report: 'report',
  Code: 'code',
  Reminder: 'reminder',
} as const;
export type ScheduledTaskTemplateIcon = ValueOf<typeof ScheduledTaskTemplateIcon>;

/** The values are plan types of the form. */
export const ScheduledTaskTemplatePlanType = { Weekly: 'weekly', Daily: 'daily', Monthly: 'monthly' } as const;
type ScheduledTaskTemplatePlanType = ValueOf<typeof ScheduledTaskTemplatePlanType>;

/**
 * Holds text keys and not texts, so the list outlives a change of language.
 */
export interface ScheduledTaskTemplate {
  id: ScheduledTaskTemplateId;
  icon: ScheduledTaskTemplateIcon;
  titleKey: TextKey;
  descriptionKey: TextKey;
  /**
   * A fixed text beside the real plan below; if `hour` or `weekdays` changes, this text has to
   * change with it.
   */
  scheduleLabelKey: TextKey;
  promptKey: TextKey;
  schedule: {
    planType: ScheduledTaskTemplatePlanType;
    hour: number;
    minute: number;
    /** Sunday is 0. */
    weekdays?: readonly number[];
    /**
     * Given for monthly plans; a template without it keeps the day that the form has.
     */
    monthDay?: number;
  };
}

/**
 * Several templates share this one array, which is why applying a template copies it.
 */
const WORKDAYS = [1, 2, 3, 4, 5];

export const SCHEDULED_TASK_TEMPLATES: readonly ScheduledTaskTemplate[] = [
  template('TechBriefing', 'Newspaper', { planType: 'weekly', hour: 8, minute: 30, weekdays: WORKDAYS }),
  template('WorkdayWrap', 'Briefcase', { planType: 'weekly', hour: 18, minute: 0, weekdays: WORKDAYS }),
  template('MeetingPrep', 'Calendar', { planType: 'weekly', hour: 8, minute: 45, weekdays: WORKDAYS }),
  template('WeeklyReport', 'Report', { planType: 'weekly', hour: 17, minute: 30, weekdays: [5] }),
  template('ProjectHealth', 'Code', { planType: 'daily', hour: 10, minute: 0 }),
  template('MonthlyAdmin', 'Reminder', { planType: 'monthly', hour: 10, minute: 0, monthDay: 25 }),
];

/** Replaces name, prompt and plan. Model and notification stay as they were chosen. */
export function applyScheduledTaskTemplate(
  form: TaskFormState,
  { titleKey, promptKey, schedule }: ScheduledTaskTemplate,
): TaskFormState {
  const today = new Date();
  // The defaults come from the form, so a daily template keeps the chosen weekdays for a user who
  // later switches to a weekly plan.
  const { planType, hour, minute, weekdays = form.weekdays, monthDay = form.monthDay } = schedule;
  // The order matters: the old form is spread first and the template's values replace it. The date
  // becomes today, and weekdays and cron builder are copied so that editing the form can't alter
  // the shared constants.
  return {
    ...form,
    name: t(titleKey),
    payloadText: t(promptKey),
    planType,
    year: today.getFullYear(),
    month: today.getMonth() + 1,
    day: today.getDate(),
    hour,
    minute,
    second: 0,
    weekdays: [...weekdays],
    monthDay,
    cronExpr: '',
    cronTz: '',
    cronMode: 'builder',
    cronBuilder: { ...DEFAULT_CRON_BUILDER },
  };
}

/**
 * Takes the key names and not the values, because the texts are named after them: 'TechBriefing'
 * gives 'scheduledTasksTemplateTechBriefingTitle'. The literal type of `id` lets the compiler
 * check that each such key exists.
 */
function template(
  id: keyof typeof ScheduledTaskTemplateId,
  icon: keyof typeof ScheduledTaskTemplateIcon,
  schedule: ScheduledTaskTemplate['schedule'],
): ScheduledTaskTemplate {
  return {
    id: ScheduledTaskTemplateId[id],
    icon: ScheduledTaskTemplateIcon[icon],
    titleKey: `scheduledTasksTemplate${id}Title`,
    descriptionKey: `scheduledTasksTemplate${id}Desc`,
    scheduleLabelKey: `scheduledTasksTemplate${id}Schedule`,
    promptKey: `scheduledTasksTemplate${id}Prompt`,
    schedule,
  };
}
