/*
 * Checks the comparison of versions in both directions, including suffixes, missing pieces and
 * texts without a number.
 */
import { expect, test } from 'vitest';
import { compareVersions } from './versions';

test.each([
  ['1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['2.0.0-beta', '2.0.0', 0],
  ['2.0.0-rc.1', '2.0.0', 1],
  ['release2', '0', 0],
  ['', '0.0.1', -1],
])('%j against %j is %i', (a, b, result) => {
  expect(compareVersions(a, b)).toBe(result);
  // `toBe` tells 0 from -0, so a plain `-result` would fail for equal versions.
  expect(compareVersions(b, a)).toBe(result && -result);
});
