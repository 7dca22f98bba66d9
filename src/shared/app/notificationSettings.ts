/*
 * Turns whatever was stored for notifications into a complete settings record, and sorts waiting
 * tool calls into two kinds. The mode is settled first, and the old single switch is then computed
 * from it, so the two can't disagree in the result.
 */
import { ASK_USER_QUESTION_TOOL_NAME } from '../cowork/constants';
import { recordOf } from '../json';
import { isValueOf, type ValueOf } from '../valueOf';

export const TaskCompletionNotificationMode = {
  Always: 'always',
  Unfocused: 'unfocused',
  Off: 'off',
} as const;
export type TaskCompletionNotificationMode = ValueOf<typeof TaskCompletionNotificationMode>;

export const WaitingNotificationKind = { Permission: 'permission', Question: 'question' } as const;
export type WaitingNotificationKind = ValueOf<typeof WaitingNotificationKind>;

export interface NotificationSettings {
  taskCompletionNotificationMode: TaskCompletionNotificationMode;
  permissionNotificationsEnabled: boolean;
  questionNotificationsEnabled: boolean;
  /** The single switch of earlier versions; derived from the mode. */
  taskCompletionNotificationsEnabled: boolean;
}

export const defaultNotificationSettings: NotificationSettings = {
  taskCompletionNotificationMode: TaskCompletionNotificationMode.Unfocused,
  permissionNotificationsEnabled: true,
  questionNotificationsEnabled: true,
  taskCompletionNotificationsEnabled: true,
};

/**
 * Builds a new record of four known fields, so extra stored keys are dropped. With nothing usable
 * stored, the result equals `defaultNotificationSettings`.
 */
export function normalizeNotificationSettings(value: unknown): NotificationSettings {
  const stored = recordOf(value);
  const mode = completionMode(stored);
  return {
    taskCompletionNotificationMode: mode,
    permissionNotificationsEnabled: switchOrOn(stored.permissionNotificationsEnabled),
    questionNotificationsEnabled: switchOrOn(stored.questionNotificationsEnabled),
    taskCompletionNotificationsEnabled: mode !== TaskCompletionNotificationMode.Off,
  };
}

/**
 * The comparison is exact, so 'askuserquestion' counts as a permission, as does the name of every
 * other tool.
 */
export function classifyWaitingNotificationKind(toolName: string): WaitingNotificationKind {
  return toolName === ASK_USER_QUESTION_TOOL_NAME
    ? WaitingNotificationKind.Question
    : WaitingNotificationKind.Permission;
}

/**
 * A valid mode wins. Without one, an old switch of false still means off, so a user who had
 * silenced notifications stays silenced; true or a missing switch gives unfocused.
 */
function completionMode(stored: Record<string, unknown>): TaskCompletionNotificationMode {
  const mode = stored.taskCompletionNotificationMode;
  if (isValueOf(TaskCompletionNotificationMode, mode)) return mode;
  if (stored.taskCompletionNotificationsEnabled === false) return TaskCompletionNotificationMode.Off;
  return TaskCompletionNotificationMode.Unfocused;
}

/**
 * Only real booleans count: the text 'false' leaves the switch on.
 */
const switchOrOn = (value: unknown) => (typeof value === 'boolean' ? value : true);
