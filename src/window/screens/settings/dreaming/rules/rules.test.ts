/*
 * Pins down the rules behind the dreaming settings: reading the diary, wording schedules and
 * phases, and sorting and describing memory entries. Most tests are tables of input and expected
 * output, run against the plain functions without rendering a component.
 */
import type { DreamingMemoryEntry } from '@shared/memory/dreaming';
import { i18nService } from '@window/services/i18n';
import { beforeEach, expect, test } from 'vitest';
import { flattenDiaryBody, formatDiaryChipLabel, parseDiaryEntries } from './diary';
import { formatCronPreviewTime, formatNextSweep, formatPhaseRunLabel } from './frequency';
import { describeEntryOrigin, describeSignals, sortWaitingEntries } from './signals';

// The expected labels, such as "May 1" and "off", are English.
beforeEach(() => i18nService.setLanguage('en', { persist: false }));

const START = '<!-- dreams:start -->';
const END = '<!-- dreams:end -->';

// Blocks without body text vanish, and just the first starred line becomes the date. When the end
// mark precedes the start mark, the whole text is read and both marks drop out as comment lines.
// The separator needs bare line feeds, so the last case stays one entry.
test.each([
  ['', []],
  ['*May 1*\n# Title\n<!-- note -->', []],
  [
    '*May 1*\n\nTea.\n*twice*\n---\nNo date',
    [
      ['May 1', 'Tea.\n*twice*'],
      ['', 'No date'],
    ],
  ],
  ['**May 1**\nTea.', [['*May 1*', 'Tea.']]],
  [`mine\n${START}\nTea.\n${END}\nmine`, [['', 'Tea.']]],
  [`${END}\nmine\n${START}\nTea.`, [['', 'mine\nTea.']]],
  ['a\r\n---\r\nb', [['', 'a\n---\nb']]],
])('the diary %j has the entries %j', (text, entries) => {
  expect(parseDiaryEntries(text).map(({ date, body }) => [date, body])).toEqual(entries);
});

// In the first case the list marker already swallows "likely_durable: "; after a number the
// verdict pattern does that work. Titles match by case, and a lone dash stays because no space
// follows it once trimmed.
test.each([
  ['- [candidate] likely_durable: Prefers dark mode [memory/2026-04-01.md]', ['Prefers dark mode']],
  ['1. unclear: Travel plans', ['Travel plans']],
  ['- note: UNCLEAR: Tea', ['Tea']],
  ['What Happened\nwhat happened\n\n - ', ['what happened', '-']],
])('of the entry %j the user reads %j', (body, paragraphs) => {
  expect(flattenDiaryBody(body)).toEqual(paragraphs);
});

test.each([
  ['2026-05-01', 'May 1'],
  ['a night in May', 'a night in May'],
  ['', '—'],
])('the entry of %j is labelled %s', (date, label) => {
  expect(formatDiaryChipLabel(date)).toBe(label);
});

// Lists count by their first value: "5,35" and "08,20" give minute 5 and hour 8, hence "8:05".
test.each([
  ['0 3 * * *', '3:00'],
  ['30 14 * * *', '14:30'],
  ['5,35 08,20 * * *', '8:05'],
  ['0 */2 * * *', '2h'],
  ['*/15 3 * * *', '—'],
  ['', '—'],
])('the schedule "%s" is shown as %s', (cron, time) => {
  expect(formatCronPreviewTime(cron)).toBe(time);
});

// The shared phase has neither a next run nor a cron expression, so the fallback alone decides the
// label.
test('a phase that is off says so, and a schedule that cannot be read tells no time', () => {
  const phase = { enabled: true };
  const phases = { light: phase, deep: phase, rem: phase };
  expect(formatPhaseRunLabel({ enabled: false, cron: '0 3 * * *' }, '')).toBe('off');
  expect(formatNextSweep(phases, '0 5 * * *')).toBe('5:00');
  expect(formatNextSweep(phases, 'soon')).toBeUndefined();
});

const entry = (key: string, fields: Partial<DreamingMemoryEntry> = {}): DreamingMemoryEntry => ({
  key,
  snippet: key,
  path: 'notes.md',
  startLine: 1,
  endLine: 1,
  totalSignalCount: 0,
  recallCount: 0,
  dailyCount: 0,
  groundedCount: 0,
  phaseHitCount: 0,
  ...fields,
});

// Without a recall time three entries tie under "recent" and fall back to their signals; "few" and
// "weighed" tie again and keep their input order. Under "signals" the phase hits part them, 2
// before 1.
test('the waiting notes are sorted by their last use or by their signals', () => {
  const entries = [
    entry('few', { totalSignalCount: 1, phaseHitCount: 1 }),
    entry('weighed', { totalSignalCount: 1, phaseHitCount: 2 }),
    entry('many', { totalSignalCount: 9 }),
    entry('used', { lastRecalledAt: '2026-05-01T10:00:00Z' }),
  ];
  const keys = (sort: 'recent' | 'signals') => sortWaitingEntries(entries, sort).map(({ key }) => key);
  expect(keys('recent')).toEqual(['used', 'many', 'few', 'weighed']);
  expect(keys('signals')).toEqual(['many', 'weighed', 'few', 'used']);
});

// Counts of zero are left out, so an entry without signals is described by an empty text.
test.each([
  [{}, 'coworkDreamingAdvancedOriginLive', ''],
  [{ groundedCount: 2, phaseHitCount: 1 }, 'coworkDreamingAdvancedOriginDailyLog', '2 grounded · 1 phase hit'],
  [{ groundedCount: 1, recallCount: 3 }, 'coworkDreamingAdvancedOriginMixed', '3 recall · 1 grounded'],
])('a note with %j comes from %s', (counts, origin, signals) => {
  expect(describeEntryOrigin(entry('a', counts))).toBe(origin);
  expect(describeSignals(entry('a', counts), true)).toBe(signals);
});
