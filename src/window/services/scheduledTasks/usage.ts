/*
 * Flattens tasks, forms and filters into simple fields for usage events. Texts such as prompts,
 * errors and targets are reduced to a length band or a yes or no. The function for a whole task
 * merges the parts for schedule, payload, delivery and model, while each part can also be used
 * alone. `reportTaskAction` then adds the action and its source and sends the event.
 */
import { PlatformRegistry } from '@shared/im';
import { ProviderName } from '@shared/providers';
import { PayloadKind, ScheduleKind } from '@shared/scheduledTasks/enums';
import type {
  ScheduledTask,
  ScheduledTaskDelivery,
  ScheduledTaskPayload,
  ScheduledTaskRunFilter,
  ScheduledTaskSchedule,
} from '@shared/scheduledTasks/records';
import { reportAnalytics } from '../analytics';
import type { Model } from '../models/model';
import { resolveOpenClawModelRef } from '../models/modelRef';
import { type PlanInfo, scheduleToPlanInfo } from './labels/planInfo';

/** Fields of usage events. None of them contains what the user wrote. */
type Params = Record<string, string | number | boolean | undefined>;

/**
 * The parts are spread into one flat object, so their field names must not clash; a later part
 * would replace an earlier one. Without `models` a reference has no list to be found in.
 */
export function getTaskAnalyticsParams(task: ScheduledTask, models: readonly Model[] = []): Params {
  const { state, schedule, payload, delivery } = task;
  return {
    enabled: task.enabled,
    taskStatus: state.runningAtMs ? 'running' : 'idle',
    lastStatus: state.lastStatus ?? undefined,
    hasNextRun: state.nextRunAtMs !== null,
    consecutiveErrors: state.consecutiveErrors,
    hasLastError: !!state.lastError,
    sessionTarget: task.sessionTarget,
    wakeMode: task.wakeMode,
    hasSessionKey: !!task.sessionKey,
    ...getScheduleAnalyticsParams(schedule),
    ...getPayloadAnalyticsParams(payload),
    ...getDeliveryAnalyticsParams(delivery),
    ...getModelAnalyticsParams(payload.kind === PayloadKind.AgentTurn ? payload.model : undefined, models),
  };
}

/**
 * Hour and minute come from the form's plan and not straight from the schedule. An interval has
 * the plan 'advanced', so it reports the default 9 and 0 next to its `everyMs`.
 */
export function getScheduleAnalyticsParams(schedule: ScheduledTaskSchedule): Params {
  const { planType, hour, minute, weekdays, monthDay } = scheduleToPlanInfo(schedule);
  const params: Params = { scheduleKind: schedule.kind, planType, hour, minute };
  // Returns before the cron fields are read, as a single run has none.
  if (schedule.kind === ScheduleKind.At) return { ...params, hasRunAt: !!schedule.at };
  if (schedule.kind === ScheduleKind.Every) return { ...params, everyMs: schedule.everyMs };
  const cron = { cronExpr: schedule.expr, cronTz: schedule.tz };
  return { ...params, ...cron, ...planDays({ planType, weekdays, monthDay }) };
}

/**
 * Takes unsaved form values, so the plan is the one the user chose and not one worked out from an
 * expression.
 */
export function getFormScheduleAnalyticsParams(
  form: Pick<PlanInfo, 'planType' | 'hour' | 'minute' | 'weekdays' | 'monthDay' | 'cronExpr' | 'cronTz'> & {
    scheduleKind?: ScheduleKind;
    cronMode?: string;
  },
): Params {
  const { planType, scheduleKind, hour, minute, cronMode, cronExpr, cronTz } = form;
  // The form can hold an expression left from another plan, so it is sent only while the cron plan
  // is chosen.
  const cron = planType === 'cron' ? { cronMode, cronExpr, cronTz } : {};
  return { planType, scheduleKind, hour, minute, ...cron, ...planDays(form) };
}

export function getPayloadAnalyticsParams(payload: ScheduledTaskPayload): Params {
  // The two kinds of payload keep their text in different fields; only its length is taken out.
  const { length } = payload.kind === PayloadKind.SystemEvent ? payload.text : payload.message;
  // 199 characters are 'short', 200 to 1999 are 'medium', and 2000 or more are 'long'.
  return { payloadKind: payload.kind, payloadLength: length < 200 ? 'short' : length < 2000 ? 'medium' : 'long' };
}

export function getDeliveryAnalyticsParams({ mode, channel, to, accountId }: ScheduledTaskDelivery): Params {
  return {
    deliveryMode: mode,
    notifyChannel: channel,
    notifyPlatform: channel && PlatformRegistry.platformOfChannel(channel),
    hasNotifyTarget: !!to,
    hasNotifyAccount: !!accountId,
  };
}

export function getModelAnalyticsParams(reference: string | undefined, models: readonly Model[]): Params {
  const text = reference?.trim();
  // Blank text counts as no model, just like an absent reference.
  if (!text) return { hasModel: false };
  const model = resolveOpenClawModelRef(text, models);
  if (!model) {
    // Only the first slash divides: 'a/b/c' gives the provider 'a' and the model 'b/c'. Without a
    // slash the index is -1, so the slice starts at 0 and keeps the whole text, with no provider.
    const slash = text.indexOf('/');
    const providerKey = slash < 0 ? undefined : text.slice(0, slash);
    return { hasModel: true, modelResolved: false, modelId: text.slice(slash + 1), providerKey };
  }
  // Either sign is enough, and it decides both `modelSource` and `selectorGroup`, so the two
  // always agree.
  const isOurs = model.isServerModel || model.providerKey === ProviderName.CrubelaiServer;
  return {
    hasModel: true,
    modelResolved: true,
    modelId: model.id,
    modelName: model.name,
    modelSource: isOurs ? 'package' : 'custom',
    providerKey: model.providerKey,
    provider: model.provider,
    selectorGroup: isOurs ? 'server' : 'user',
  };
}

/**
 * The dates are reduced to whether they are set, while the status is sent as it is.
 */
export function getFilterAnalyticsParams({ status, startDate, endDate }: ScheduledTaskRunFilter): Params {
  return { filterStatus: status, hasStartDate: !!startDate, hasEndDate: !!endDate };
}

/**
 * Days are sent only for the plan that uses them, because the others carry defaults: a daily plan
 * would seem to have five weekdays. [1, 5] becomes a count of 2 and the text '1,5'.
 */
function planDays({ planType, weekdays, monthDay }: Pick<PlanInfo, 'planType' | 'weekdays' | 'monthDay'>): Params {
  if (planType === 'weekly') return { weekdayCount: weekdays.length, weekdays: weekdays.join(',') };
  return planType === 'monthly' ? { monthDay } : {};
}

/**
 * `fields` is spread last, so an entry named `source` or `actionType` would replace the argument.
 */
export function reportTaskAction(actionType: string, source: string, fields: Params = {}): void {
  reportAnalytics({ action: 'vudizizad_scheduled_task_action', actionType, source, ...fields });
}
