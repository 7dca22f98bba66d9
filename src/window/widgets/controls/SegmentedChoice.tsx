/*
 * Shows options side by side as a Radix radio group, of which one can be chosen. The caller owns
 * the choice: `onChange` reports it, and the raised segment follows `value`.
 */
import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';

interface SegmentedChoiceProps<Value extends string> {
  value: Value;
  /**
   * Each value is also the React key and must be unique. Radix reports a plain string, and the
   * cast back to `Value` holds because the items are built from these options.
   */
  options: { value: Value; label: ReactNode }[];
  onChange(value: Value): void;
  label: string;
}

/** For two to four short options that should all be seen. */
export function SegmentedChoice<Value extends string>({
  value,
  options,
  onChange,
  label,
}: SegmentedChoiceProps<Value>) {
  return (
    <RadioGroup.Root
      value={value}
      onValueChange={chosen => onChange(chosen as Value)}
      aria-label={label}
      orientation="horizontal"
      className="inline-flex rounded-lg bg-surface-hover p-0.5"
    >
      {options.map(option => (
        <RadioGroup.Item
          key={option.value}
          value={option.value}
          className="h-7 rounded-md px-3 text-text-secondary transition-colors hover:text-foreground data-[state=checked]:bg-surface-raised data-[state=checked]:font-medium data-[state=checked]:text-foreground"
        >
          {option.label}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
