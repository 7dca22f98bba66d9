/*
 * Checks the age texts at the edges where one unit gives way to the next, in English and against a
 * fixed present.
 */
import { i18nService } from '@window/services/i18n';
import { beforeAll, expect, test } from 'vitest';
import { formatAgentTaskRelativeTime } from './relativeTime';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * Far enough from zero that even the oldest case stays a positive time; ageOf would take zero or
 * less for no time.
 */
const NOW = 100 * 365 * DAY;

beforeAll(() => i18nService.setLanguage('en', { persist: false }));

test.each([
  [59_000, '1m', '1 minute ago'],
  [-DAY, '1m', '1 minute ago'],
  [60 * MINUTE, '60m', '60 minutes ago'],
  [61 * MINUTE, '1h', '1 hour ago'],
  [DAY - MINUTE, '23h', '23 hours ago'],
  [6 * DAY, '6d', '6 days ago'],
  [13 * DAY, '1w', '1 week ago'],
  [30 * DAY, '1mo', '1 month ago'],
  [359 * DAY, '11mo', '11 months ago'],
  [360 * DAY, '1y', '1 year ago'],
])('%i ms ago is %s', (age, compact, full) => {
  expect(formatAgentTaskRelativeTime(NOW - age, NOW)).toEqual({ compact, full });
});

test('no time counts as now', () => {
  expect([0, Number.NaN].map(time => formatAgentTaskRelativeTime(time, NOW).compact)).toEqual(['1m', '1m']);
});
