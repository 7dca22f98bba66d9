/*
 * Draws an on/off switch on top of Radix's. The caller owns the state, so the thumb moves only
 * once `checked` comes back changed.
 */
import { Switch as Radix } from 'radix-ui';

interface SwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  label: string;
  disabled?: boolean;
  /** Use -1 where arrow keys lead to the switch. */
  tabIndex?: number;
}

export function Switch({ checked, onChange, label, disabled, tabIndex }: SwitchProps) {
  // The sizes belong together: padding 0.5, thumb 4, travel 4 and padding 0.5 add up to the
  // track's width of 9.
  return (
    <Radix.Root
      checked={checked}
      onCheckedChange={onChange}
      aria-label={label}
      disabled={disabled}
      tabIndex={tabIndex}
      className="flex h-5 w-9 shrink-0 items-center rounded-full bg-text-muted/50 px-0.5 transition-colors disabled:opacity-45 data-[state=checked]:bg-primary"
    >
      <Radix.Thumb className="size-4 rounded-full bg-white transition-transform data-[state=checked]:translate-x-4 dark:data-[state=checked]:bg-primary-foreground" />
    </Radix.Root>
  );
}
