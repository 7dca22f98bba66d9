/*
 * Feeds `normalizeAuthQuota` raw records in its different credit forms and compares six result
 * fields, in the order in which they are listed in the test.
 */
import { expect, test } from 'vitest';
import { normalizeAuthQuota } from './quota';

const labels = { freePlanName: 'Free', standardPlanName: 'Standard', fallbackSubscriptionStatus: 'active' };

// 'many' is no number and counts as 0 used, so 500 remain. 10 less 25 is held at 0, unless the
// record states its own rest, here 3. The last record has no limit, so its 'active' is dropped as
// well.
test.each([
  [{ freeCreditsTotal: 100, freeCreditsUsed: 30, planName: ' ' }, ['Free', 'free', 100, 30, 70, false]],
  [{ monthlyCreditsLimit: 500, monthlyCreditsUsed: 'many' }, ['Standard', 'active', 500, 0, 500, true]],
  [{ dailyCreditsLimit: 5, creditsLimit: 9, hasPaidCredits: true }, ['Free', 'free', 5, 0, 5, true]],
  [{ creditsLimit: 10, creditsUsed: 25 }, ['Free', 'active', 10, 25, 0, true]],
  [{ creditsLimit: 10, creditsUsed: 25, creditsRemaining: 3, planName: 'Pro' }, ['Pro', 'active', 10, 25, 3, true]],
  [{ subscriptionStatus: 'active' }, ['Free', 'free', 0, 0, 0, false]],
])('reads the credits of %j', (raw, expected) => {
  const quota = normalizeAuthQuota(raw, labels);
  const { planName, subscriptionStatus, creditsLimit, creditsUsed, creditsRemaining, hasPaidCredits } = quota;
  expect([planName, subscriptionStatus, creditsLimit, creditsUsed, creditsRemaining, hasPaidCredits]).toEqual(expected);
});

test('keeps the other fields only beside a plain limit', () => {
  expect(normalizeAuthQuota({ creditsLimit: 1, more: 2 }, labels)).toHaveProperty('more', 2);
  expect(normalizeAuthQuota({ freeCreditsTotal: 1, more: 2 }, labels)).not.toHaveProperty('more');
});
