/*
 * Draws a row of toggle buttons and highlights the one whose value equals `value`. It holds no
 * state: a press only reports a value, and the highlight moves when the caller passes that value
 * back.
 */
import { classNames } from '../classNames';

interface FilterChipsProps {
  label: string;
  /**
   * Values double as React keys, so they must differ from each other.
   */
  options: { value: string; label: string }[];
  value: string;
  onChange(value: string): void;
}

/** Narrows a long list down to one kind of entry. */
export function FilterChips({ label, options, value, onChange }: FilterChipsProps) {
  return (
    <fieldset aria-label={label} className="flex flex-wrap gap-1.5">
      {options.map(option => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={classNames(
            'h-7 rounded-full px-3 text-small transition-colors',
            option.value === value
              ? 'bg-primary text-primary-foreground'
              : 'bg-surface-hover text-text-secondary hover:text-foreground',
          )}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  );
}
