/*
 * Formats one fixed moment in several time zones by changing the zone of the process, which is put
 * back after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { buildOpenClawLocalTimeContextPrompt } from './localTimeContext';

const zone = process.env.TZ;
afterEach(() => {
  // Assigning undefined would store the text `undefined`, so the variable is deleted.
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

// Offsets with odd minutes and a negative one: 09:05 less 3:30 is 05:35.
test.each([
  ['UTC', '2025-01-07 09:05:00 (timezone: UTC, UTC+00:00)'],
  ['Australia/Eucla', '2025-01-07 17:50:00 (timezone: Australia/Eucla, UTC+08:45)'],
  ['America/St_Johns', '2025-01-07 05:35:00 (timezone: America/St_Johns, UTC-03:30)'],
])('tells the time of %s', (timeZone, datetime) => {
  process.env.TZ = timeZone;
  const lines = buildOpenClawLocalTimeContextPrompt(new Date('2025-01-07T09:05:00.123Z')).split('\n');
  expect(lines).toHaveLength(8);
  expect(lines[2]).toBe(`- Current local datetime: ${datetime}`);
  expect(lines[4]).toBe('- Current unix timestamp (ms): 1736240700123');
});
