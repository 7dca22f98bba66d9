/*
 * Checks the layout and rounding of the profile table with fixed durations, and the pairing of
 * marks and measurements with a real profiler.
 */
import { expect, test } from 'vitest';
import { profileTable, StartupProfiler } from './startupProfiler';

test('the table shows durations, shares and bars', () => {
  const table = profileTable(
    [
      { name: 'store', duration: 812.6 },
      { name: 'window', duration: 45.2 },
    ],
    2000.4,
  );
  // 812.6 of 2000.4 ms is 40.6%, and half of that, rounded, gives 20 signs.
  expect(table).toContain(`\n  ${'store'.padEnd(38)}     813ms   40.6%  ${'#'.repeat(20)}\n`);
  // 2.3% rounds to a single sign.
  expect(table).toContain(`\n  ${'window'.padEnd(38)}      45ms    2.3%  #\n`);
  expect(table).toContain(`\n  ${'TOTAL'.padEnd(38)}    2000ms\n`);
});

test('a phase counts only from its mark, and once', () => {
  const profiler = new StartupProfiler();
  profiler.measure('never marked');
  profiler.mark('a');
  profiler.measure('a');
  profiler.measure('a');
  expect(profiler.summary().match(/^ {2}a /gm)).toHaveLength(1);
  expect(profiler.summary()).not.toContain('never marked');
});
