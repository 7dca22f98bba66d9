import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

const KNOWN: [pattern: RegExp, key: TextKey][] = [
  [/\bENOENT\b/, 'localFileNotFound'],
  [/\b(?:EACCES|EPERM)\b/, 'localFilePermissionDenied'],
];

/** What the system said when it did not hand out a file, in the user's words where we have some. */
export function describeReadFailure(error = ''): string {
  const known = KNOWN.find(([pattern]) => pattern.test(error));
  if (known) return t(known[1]);
  return error ? `${t('artifactSourceLoadFailed')}: ${error}` : t('artifactSourceLoadFailed');
}
