import type { DreamingPhase, DreamingStatus } from '@shared/memory/dreaming';
import { i18nService, t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

/** How often memories are sorted: a cron expression, its name, and what the usage event calls it. */
export const FREQUENCY_PRESETS = [
  { value: '0 3 * * *', labelKey: 'coworkMemoryDreamingFreqDaily', type: 'daily' },
  { value: '0 */6 * * *', labelKey: 'coworkMemoryDreamingFreqSixHours', type: 'six_hours' },
  { value: '0 3 * * 0', labelKey: 'coworkMemoryDreamingFreqWeekly', type: 'weekly' },
] as const satisfies { value: string; labelKey: TextKey; type: string }[];

/** What the select shows for every other expression. */
export const CUSTOM_VALUE = 'custom';

export const findPreset = (frequency: string) => FREQUENCY_PRESETS.find(({ value }) => value === frequency);

const UNKNOWN_TIME = '—';

/** The first time of day of a cron expression, or the hours between two runs. */
export function formatCronPreviewTime(cron: string): string {
  const [minute = '', hour = ''] = cron
    .trim()
    .split(/\s+/)
    .map(field => field.split(',')[0]!);
  if (/^\d+$/.test(minute) && /^\d+$/.test(hour)) return `${Number(hour)}:${minute.padStart(2, '0')}`;
  const everyHours = /^\*\/(\d+)$/.exec(hour)?.[1];
  return everyHours ? `${everyHours}h` : UNKNOWN_TIME;
}

export function formatPhaseRunLabel(phase: DreamingPhase, fallbackCron: string): string {
  if (phase.enabled === false) return t('coworkDreamingPhaseOff');
  if (phase.nextRunAtMs) return formatCompactDateTime(new Date(phase.nextRunAtMs));
  return formatCronPreviewTime(phase.cron ?? fallbackCron);
}

/** Returns undefined where the time of the next run cannot be told. */
export function formatNextSweep({ light }: DreamingStatus['phases'], fallbackCron: string): string | undefined {
  const label = formatPhaseRunLabel(light, fallbackCron);
  return label === UNKNOWN_TIME ? undefined : label;
}

export const formatCompactDateTime = (time: string | Date) =>
  new Intl.DateTimeFormat(i18nService.getLanguage(), {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  }).format(new Date(time));
