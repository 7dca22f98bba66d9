import { type AnalyticsEvent, reportAnalytics } from '@window/services/analytics';

const TAG = 'CoworkPromptInput';

export function reportPromptControl(control: string, fields?: Omit<AnalyticsEvent, 'action'>): void {
  reportAnalytics({ ...fields, action: 'vudizizad_prompt_control_action', control });
}

/** To the console and to the main process's log. */
export function log(level: 'debug' | 'warn', message: string, tag = TAG): void {
  console[level](`[${tag}] ${message}`);
  window.desktopBridge.log.fromRenderer(level, tag, message);
}
