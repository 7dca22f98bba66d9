/*
 * Sends the composer's analytics events and log lines on, with their shared action name and
 * default tag filled in.
 */
import { type AnalyticsEvent, reportAnalytics } from '@window/services/analytics';
import { type LogLevel, log as writeLog } from '@window/services/log';

const TAG = 'CoworkPromptInput';

export function reportPromptControl(control: string, fields?: Omit<AnalyticsEvent, 'action'>): void {
  // `action` and `control` come after the spread, so no extra field can replace them.
  reportAnalytics({ ...fields, action: 'vudizizad_prompt_control_action', control });
}

export const log = (level: LogLevel, message: string, tag = TAG) => writeLog(level, tag, message);
