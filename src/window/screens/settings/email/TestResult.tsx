/*
 * Lists the checks of a finished connection test, each with its outcome, duration and message.
 */
import type { EmailConnectivityTest } from '@shared/skills/email';
import { CircleCheck, CircleX } from 'lucide-react';

/** What each server said. */
export function TestResult({ test }: { test: EmailConnectivityTest }) {
  // Only the level 'pass' gets the tick; any other level gets the cross. A code other than
  // 'imap_connection' is shown as SMTP. The codes serve as keys, so they must differ within one
  // test.
  return (
    <ul role="status" className="flex flex-col gap-2">
      {test.checks.map(({ code, level, message, durationMs }) => (
        <li key={code} className="flex gap-2">
          {level === 'pass' ? (
            <CircleCheck size={16} className="mt-0.5 shrink-0 text-success" />
          ) : (
            <CircleX size={16} className="mt-0.5 shrink-0 text-danger" />
          )}
          <div className="min-w-0">
            <p>
              {code === 'imap_connection' ? 'IMAP' : 'SMTP'}{' '}
              <span className="text-small text-text-muted">{`${durationMs}ms`}</span>
            </p>
            <p className="text-small text-text-secondary wrap-anywhere">{message}</p>
          </div>
        </li>
      ))}
    </ul>
  );
}
