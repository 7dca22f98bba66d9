/*
 * Turns an English error message into a translated explanation for the user. The patterns are
 * tried from top to bottom and the first match wins, so the order counts when a message fits
 * several.
 */
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

/** The failures that a user can do something about. The services describe them in English only. */
const KNOWN_FAILURES: [RegExp, TextKey][] = [
  [/fetch failed|socket hang up|\b(ECONN|ENOTFOUND|ETIMEDOUT|EAI_AGAIN|ENETUNREACH)|timeout/, 'signInNotReached'],
  [/(HTTP |failed: |failed \()5\d\d|not answer as expected|incomplete|is missing/, 'coworkErrorServerError'],
  [/ENOSPC|disk is full/, 'coworkErrorDiskFull'],
  [/state mismatch|^Missing (OAuth )?code/, 'signInForeign'],
  [/expired\. Please try again|timed out/, 'signInTimedOut'],
  [/denied/, 'signInDenied'],
  [/active GitHub Copilot subscription/, 'signInWithoutCopilot'],
  [/re-authenticate/, 'signInEnded'],
  [/Port 1455 is already in use/, 'signInPortTaken'],
];

export function describeFailure(message: string): string {
  // "authorization failed: 503" is explained as a server error, but "authorization failed: 403"
  // fits no pattern and is shown as it is.
  const known = KNOWN_FAILURES.find(([pattern]) => pattern.test(message));
  return known ? t(known[1]) : message;
}
