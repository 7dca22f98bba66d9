import type { PlanInfo } from './labels/planInfo';

/** The five fields of a cron expression. */
export interface CronBuilder {
  minute: string;
  hour: string;
  dom: string;
  month: string;
  dow: string;
}

export const DEFAULT_CRON_BUILDER: Readonly<CronBuilder> = { minute: '0', hour: '9', dom: '*', month: '*', dow: '*' };

/** All that the user enters for a task. */
export interface TaskFormState extends Omit<PlanInfo, 'weekday'> {
  name: string;
  description: string;
  payloadText: string;
  /** "none" without a notification. */
  notifyChannel: string;
  notifyTo: string;
  notifyAccountId?: string;
  cronExpr: string;
  /** Empty for the machine's time zone. */
  cronTz: string;
  /** The five fields on their own, or the whole expression as text. */
  cronMode: 'builder' | 'expression';
  cronBuilder: CronBuilder;
  /** `<provider>/<model>`. Empty for a reminder, which has no model of its own. */
  modelId: string;
}
