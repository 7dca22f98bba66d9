/*
 * Wraps Radix's select as a controlled component with typed values. A choice goes out through
 * `onChange`, and the trigger shows the option that matches `value`. The list is drawn in a
 * portal, so scrolling or clipping ancestors do not cut it off.
 */
import { Check, ChevronDown } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { FLOATING_ITEM, FLOATING_PANEL } from '../floating/looks';

export interface SelectOption<Value extends string> {
  /**
   * Must be unique and not empty: Radix refuses items with an empty value, because that stands for
   * "nothing chosen" and brings up the placeholder.
   */
  value: Value;
  label: ReactNode;
  /**
   * Part of the item's text, which Radix repeats in the closed trigger, so the icon appears there
   * as well as in the list.
   */
  icon?: ReactNode;
}

interface SelectProps<Value extends string> {
  value: Value;
  options: SelectOption<Value>[];
  onChange(value: Value): void;
  /** Required unless a `Field` labels it. */
  label?: string;
  /** Shown while nothing is chosen. */
  placeholder?: string;
  disabled?: boolean;
  /**
   * Applies to the trigger only. The list is at least as wide as the trigger, and scrolls beyond
   * 20rem or the height available.
   */
  className?: string;
}

export function Select<Value extends string>({
  value,
  options,
  onChange,
  label,
  placeholder,
  disabled,
  className,
}: SelectProps<Value>) {
  return (
    <Radix.Root value={value} onValueChange={chosen => onChange(chosen as Value)} disabled={disabled}>
      <Radix.Trigger
        aria-label={label}
        className={classNames(
          'inline-flex h-8 min-w-32 items-center justify-between gap-2 rounded-lg border bg-surface-raised px-3 transition-colors hover:bg-surface-hover disabled:opacity-45',
          className,
        )}
      >
        <span className="min-w-0 truncate">
          <Radix.Value placeholder={placeholder} />
        </span>
        <Radix.Icon>
          <ChevronDown size={14} className="text-text-muted" />
        </Radix.Icon>
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content position="popper" sideOffset={4} className={FLOATING_PANEL}>
          <Radix.Viewport className="max-h-[min(20rem,var(--radix-select-content-available-height))] min-w-(--radix-select-trigger-width)">
            {options.map(option => (
              <Radix.Item key={option.value} value={option.value} className={FLOATING_ITEM}>
                <Radix.ItemText>
                  <span className="flex items-center gap-2">
                    {option.icon}
                    {option.label}
                  </span>
                </Radix.ItemText>
                <Radix.ItemIndicator className="ml-auto pl-4">
                  <Check size={14} className="text-primary" />
                </Radix.ItemIndicator>
              </Radix.Item>
            ))}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
