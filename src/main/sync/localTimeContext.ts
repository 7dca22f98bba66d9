import { LOCAL_TIME_CONTEXT_MARKER } from '@shared/runtime';

const pad = (value: number) => String(value).padStart(2, '0');

/** The model needs it to calculate the times of reminders and scheduled tasks. */
export function buildOpenClawLocalTimeContextPrompt(now = new Date()): string {
  // The process keeps the zone that it began with, until the variable is touched. The user may have travelled since.
  if (process.env.TZ === undefined) delete process.env.TZ;
  const date = `${now.getFullYear()}-${pad(now.getMonth() + 1)}-${pad(now.getDate())}`;
  const time = `${pad(now.getHours())}:${pad(now.getMinutes())}:${pad(now.getSeconds())}`;
  return [
    LOCAL_TIME_CONTEXT_MARKER,
    '- Treat this section as the authoritative current local time for this machine.',
    `- Current local datetime: ${date} ${time} (timezone: ${zoneName(now)}, UTC${formatOffset(-now.getTimezoneOffset())})`,
    `- Current local ISO datetime (no timezone suffix): ${date}T${time}`,
    `- Current unix timestamp (ms): ${now.getTime()}`,
    '- For relative time requests (e.g. "1 minute later", "tomorrow 9am"), compute from this local time unless the user specifies another timezone.',
    '- When calling `cron.add` with `schedule.kind: "at"`, send a future ISO 8601 timestamp with an explicit timezone offset.',
    '- Never send an `at` timestamp that is equal to or earlier than the current local time.',
  ].join('\n');
}

let known = { place: '', name: '' };

/** Cached, because looking up the name takes longer than everything else. */
function zoneName(now: Date): string {
  const place = `${process.env.TZ} ${now.getTimezoneOffset()}`;
  if (known.place !== place) known = { place, name: Intl.DateTimeFormat().resolvedOptions().timeZone || 'unknown' };
  return known.name;
}

function formatOffset(minutes: number): string {
  const distance = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${pad(Math.floor(distance / 60))}:${pad(distance % 60)}`;
}
