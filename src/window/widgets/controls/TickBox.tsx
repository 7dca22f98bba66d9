import { Check } from 'lucide-react';
import { classNames } from '../classNames';

/** Shows a choice. The row around it is what the user presses. */
export function TickBox({ isTicked }: { isTicked: boolean }) {
  return (
    <span
      aria-hidden="true"
      className={classNames(
        'flex size-4 shrink-0 items-center justify-center rounded-sm border',
        isTicked ? 'border-primary bg-primary text-primary-foreground' : 'border-text-muted',
      )}
    >
      {isTicked && <Check size={12} />}
    </span>
  );
}
