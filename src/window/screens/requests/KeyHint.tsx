import { classNames } from '@window/widgets';

/** The number key that chooses an option. */
export const KeyHint = ({ number, className }: { number: number; className?: string }) => (
  <span
    aria-hidden="true"
    className={classNames('rounded-sm border border-current/30 px-1.5 text-caption tabular-nums', className)}
  >
    {number}
  </span>
);
