import { t } from '@window/services/i18n';
import { ArrowDown } from 'lucide-react';

interface ToEndButtonProps {
  /** Text has come that the reader has not seen. */
  hasNews: boolean;
  onClick(): void;
}

/** Floats within the conversation, so that the wheel works above it too. */
export function ToEndButton({ hasNews, onClick }: ToEndButtonProps) {
  const label = t(hasNews ? 'coworkNewContent' : 'coworkScrollToBottom');
  return (
    <div className="pointer-events-none sticky bottom-0 flex h-0 justify-center">
      <button
        type="button"
        title={label}
        aria-label={label}
        onClick={onClick}
        className="pointer-events-auto absolute bottom-3 flex size-9 animate-appear items-center justify-center rounded-full border bg-surface-raised text-text-secondary hover:text-foreground"
      >
        <ArrowDown aria-hidden="true" className="size-4.5" />
        {hasNews && <span className="absolute top-0 right-0 size-2.5 animate-appear rounded-full bg-primary" />}
      </button>
    </div>
  );
}
