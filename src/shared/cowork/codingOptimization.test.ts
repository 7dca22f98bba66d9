/*
 * Checks that the section is added once, only when switched on, and keeps its size.
 */
import { expect, test } from 'vitest';
import { buildCodingOptimizationSystemPrompt, prependCodingOptimizationSystemPrompt } from './codingOptimization';

const section = buildCodingOptimizationSystemPrompt();

test.each([
  [undefined, true, section],
  [' x ', true, `${section}\n\nx`],
  [` ${section}\n\nx`, true, `${section}\n\nx`],
  ['  x  ', false, 'x'],
  ['  ', false, undefined],
])('%j, switched on: %s', (prompt, enabled, result) => {
  expect(prependCodingOptimizationSystemPrompt(prompt, enabled)).toBe(result);
});

test('is short enough to go with every turn', () => {
  // Five lines come before the rules, blank ones included, and each of the 12 rules takes one.
  expect(section.split('\n')).toHaveLength(17);
  expect(section).toHaveLength(1_646);
});
