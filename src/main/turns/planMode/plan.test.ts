import { expect, test } from 'vitest';
import { ensurePlanModeProposedPlanBlock, isPlanModeResponseComplete } from './plan';

const bullets = (count: number, length = 40) =>
  Array.from({ length: count }, (_, index) => `- ${`item ${index} `.padEnd(length, 'x')}`).join('\n');

test.each([
  ['8 items', bullets(8), true],
  ['8 items that are too short', bullets(8, 8), false],
  ['7 items', bullets(7), false],
  ['5 items about three concerns', `${bullets(5, 60)}\nSummary, changes, VALIDATION`, true],
  ['5 items about two concerns', `${bullets(5, 60)}\n目标，测试`, false],
  ['tags that do not count', `<proposed_plan a="b">\n${'x'.repeat(219)}\n</proposed_plan >`, false],
  ['a long text without structure', 'Let me think about it. '.repeat(50), false],
])('%s', (_what, text, isComplete) => {
  expect(isPlanModeResponseComplete(text)).toBe(isComplete);
});

test.each([
  ['Plan', '<proposed_plan>\nPlan\n</proposed_plan>'],
  [' a <PROPOSED_PLAN x="1">\nPlan\n', 'a <PROPOSED_PLAN x="1">\nPlan\n</proposed_plan>'],
  [' <proposed_plan>Plan</proposed_plan > ', ' <proposed_plan>Plan</proposed_plan > '],
  ['  ', '  '],
])('%j becomes %j', (text, block) => {
  expect(ensurePlanModeProposedPlanBlock(text)).toBe(block);
});
