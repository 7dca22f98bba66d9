/*
 * Checks the canonical id and the shown name together, as the second depends on the first.
 */
import { expect, test } from 'vitest';
import { canonicalizeMediaModelId, mediaModelDisplayName } from './mediaModelAliases';

// The capitalized row stays unchanged because aliases match by exact case.
test.each([
  [' canvas-20 ', 'Canvas', 'gpt-image-2', 'gpt-image-2'],
  ['happyhorse-1.1', '', 'HappyHorse-1.1', 'HappyHorse-1.1'],
  ['HAPPYHORSE-1.1', ' ', 'HAPPYHORSE-1.1', 'HAPPYHORSE-1.1'],
  ['other', ' Other ', 'other', 'Other'],
  [7, undefined, '', ''],
])('%j with the name %j is %s, shown as %s', (id, name, canonical, shown) => {
  expect(canonicalizeMediaModelId(id)).toBe(canonical);
  expect(mediaModelDisplayName(id, name)).toBe(shown);
});
