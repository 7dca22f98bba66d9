import { describe, expect, test } from 'vitest';
import { isPlanImplementationApproval } from './approval';
import { containsPlanModePrompt } from './markers';

describe('isPlanImplementationApproval', () => {
  test.each([
    '按计划执行',
    '根据刚才的计划来做',
    '直接开发',
    '落实上述计划',
    '计划没问题，开始吧',
    '计划可以，别着急，开始吧',
    '计划通过，开始执行',
    'implement  the\nplan',
    'Please implement it.',
    'proceed with the implementation',
    'Go ahead and build',
  ])('approves: %s', prompt => {
    expect(isPlanImplementationApproval(prompt)).toBe(true);
  });

  test.each([
    '  ',
    'plan the implementation',
    'preimplement the plan',
    'Can you implement it',
    'Do not implement the plan yet',
    "Don't go ahead and build",
    '先不要执行计划',
    '不要继续按计划执行',
    '计划可以，先别开始',
    '计划可以，但先不要开始做',
  ])('does not approve: %s', prompt => {
    expect(isPlanImplementationApproval(prompt)).toBe(false);
  });
});

test.each([
  ['# Plan Mode', true],
  ['intro\n# Plan Mode\r\nrules', true],
  ['# Plan Mode Execution Override', false],
  ['# Plan Mode ', false],
  [' # Plan Mode', false],
  ['', false],
  [undefined, false],
])('%j is a plan-mode prompt: %s', (prompt, expected) => {
  expect(containsPlanModePrompt(prompt)).toBe(expected);
});
