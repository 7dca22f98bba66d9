// @vitest-environment happy-dom
import { i18nService } from '@window/services/i18n';
import { expect, test } from 'vitest';
import { describeFailure } from './describeFailure';

// The last row fits no pattern, so the message has to come back unchanged. The "(503)" row relies
// on the status code, not on the words about discovery.
test.each([
  ['socket hang up', 'could not be reached'],
  ['xAI OAuth discovery failed (503)', 'has a fault of its own'],
  ['Token exchange returned an incomplete payload', 'has a fault of its own'],
  ['ENOSPC: no space left on device, write', 'disk is full'],
  ['OAuth state mismatch', 'does not belong to this sign-in'],
  ['Device code expired. Please try again.', 'time for signing in is over'],
  ['OAuth error: access_denied', 'You have refused'],
  ['The code is not valid', 'The code is not valid'],
])('explains "%s"', (message, explanation) => {
  // The expected explanations are parts of the English texts.
  i18nService.setLanguage('en', { persist: false });
  expect(describeFailure(message)).toContain(explanation);
});
