import { useEffect, useState } from 'react';
import { classNames } from '../classNames';

const PATIENCE_MS = 300;

/** Appears after a short delay, so quick actions do not flash it. Its space is reserved from the start. */
export function Spinner({ className = 'size-4' }: { className?: string }) {
  const [isDue, setIsDue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsDue(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <span
      aria-hidden="true"
      className={classNames(
        'inline-block shrink-0 rounded-full border-2 border-current/25 border-t-current',
        isDue ? 'animate-spin' : 'invisible',
        className,
      )}
    />
  );
}
