/*
 * Wraps Radix's dropdown menu in the app's look: `Menu` sets up the trigger and the floating
 * panel, and the other components are the entries to put inside it. Radix handles keys, focus and
 * closing, and passes a choice to the entry's callback. What is on or chosen comes from the caller
 * and changes only when the caller passes new props. Outside a `Menu` the items throw.
 */
import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactElement, ReactNode, RefObject } from 'react';
import { classNames } from '../classNames';
import { FLOATING_ITEM, FLOATING_PANEL } from './looks';

interface MenuProps {
  /** The button that opens it. */
  trigger: ReactElement;
  side?: 'top' | 'bottom' | 'left' | 'right';
  align?: 'start' | 'center' | 'end';
  label?: string;
  /** For a menu that also opens from elsewhere. */
  isOpen?: boolean;
  /**
   * Also called when Radix opens or closes the menu by itself. With `isOpen` given, the caller
   * must store the new value, or the menu stays as it is.
   */
  onOpenChange?(isOpen: boolean): void;
  /** Receives the focus when the menu closes; the trigger by default. */
  returnFocusTo?: RefObject<HTMLElement | null>;
  children: ReactNode;
}

/** Hangs from its trigger; arrow keys, letters and Escape work. */
export function Menu(props: MenuProps) {
  const { trigger, side = 'bottom', align = 'start', label, isOpen, onOpenChange, returnFocusTo, children } = props;
  // `asChild` puts Radix's handlers, ref and id on the trigger itself, so it must be a single
  // element that passes them on. The portal takes the panel out of containers that would clip it.
  return (
    <DropdownMenu.Root open={isOpen} onOpenChange={onOpenChange}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          side={side}
          align={align}
          loop
          sideOffset={4}
          collisionPadding={8}
          aria-label={label}
          onCloseAutoFocus={event => {
            // An element that is gone leaves the focus to Radix, which gives it to the trigger.
            if (!returnFocusTo?.current) return;
            // Otherwise Radix would move the focus to the trigger afterwards.
            event.preventDefault();
            returnFocusTo.current.focus();
          }}
          className={classNames(
            FLOATING_PANEL,
            'max-h-(--radix-dropdown-menu-content-available-height) min-w-44 overflow-y-auto',
          )}
        >
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

interface MenuItemProps {
  icon?: ReactNode;
  /**
   * Runs before the menu closes; a disabled item does not call it.
   */
  onSelect(): void;
  disabled?: boolean;
  isDangerous?: boolean;
  /** Its key combination, or a word on its state. */
  hint?: ReactNode;
  children: ReactNode;
}

export function MenuItem({ icon, onSelect, disabled, isDangerous, hint, children }: MenuItemProps) {
  return (
    <DropdownMenu.Item
      onSelect={onSelect}
      disabled={disabled}
      className={classNames(FLOATING_ITEM, isDangerous && 'text-danger')}
    >
      {icon && <span className="flex size-4 items-center justify-center text-current/80">{icon}</span>}
      <span className="min-w-0 truncate">{children}</span>
      {hint && <span className="ml-auto pl-6 text-small text-text-muted">{hint}</span>}
    </DropdownMenu.Item>
  );
}

export function MenuSeparator() {
  return <DropdownMenu.Separator className="mx-2 my-1 h-px bg-border" />;
}

interface SubmenuProps {
  icon?: ReactNode;
  /**
   * A plain string, since it also names the panel for screen readers.
   */
  label: string;
  /** Its entries, or controls of its own. */
  children: ReactNode;
}

/** An entry that opens a further panel beside the menu. */
export function Submenu({ icon, label, children }: SubmenuProps) {
  // Radix keeps the open state here. The panel has a height limit but does not scroll, unlike that
  // of `Menu`, so long content must bring its own scrolling part or be cut off.
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger className={classNames(FLOATING_ITEM, 'data-[state=open]:bg-surface-hover')}>
        {icon && <span className="flex size-4 items-center justify-center text-current/80">{icon}</span>}
        <span className="min-w-0 truncate">{label}</span>
        <ChevronRight size={14} className="ml-auto text-text-muted" />
      </DropdownMenu.SubTrigger>
      <DropdownMenu.Portal>
        <DropdownMenu.SubContent
          loop
          sideOffset={4}
          collisionPadding={8}
          aria-label={label}
          className={classNames(
            FLOATING_PANEL,
            'flex max-h-(--radix-dropdown-menu-content-available-height) min-w-44 flex-col',
          )}
        >
          {children}
        </DropdownMenu.SubContent>
      </DropdownMenu.Portal>
    </DropdownMenu.Sub>
  );
}

interface MenuToggleProps {
  icon?: ReactNode;
  isOn: boolean;
  /**
   * Receives the opposite of `isOn`: an item that is on passes false.
   */
  onChange(isOn: boolean): void;
  disabled?: boolean;
  children: ReactNode;
}

/** An item that is on or off. */
export function MenuToggle({ icon, isOn, onChange, disabled, children }: MenuToggleProps) {
  return (
    <DropdownMenu.CheckboxItem checked={isOn} onCheckedChange={onChange} disabled={disabled} className={FLOATING_ITEM}>
      {icon && <span className="flex size-4 items-center justify-center text-current/80">{icon}</span>}
      <span className="min-w-0 truncate">{children}</span>
      <DropdownMenu.ItemIndicator className="ml-auto pl-6">
        <Check size={14} className="text-primary" />
      </DropdownMenu.ItemIndicator>
    </DropdownMenu.CheckboxItem>
  );
}

interface MenuChoiceProps<Value extends string> {
  value: Value;
  options: { value: Value; label: ReactNode }[];
  onChange(value: Value): void;
}

/** Several items of which one is chosen. Choosing the chosen one again only closes the menu. */
export function MenuChoice<Value extends string>({ value, options, onChange }: MenuChoiceProps<Value>) {
  // Radix reports a choice even if it is the current one. With `value` 'a', choosing 'a' calls
  // nothing and 'b' calls `onChange('b')`. The cast holds, as each item takes its value from
  // `options`.
  return (
    <DropdownMenu.RadioGroup value={value} onValueChange={chosen => chosen !== value && onChange(chosen as Value)}>
      {options.map(option => (
        <DropdownMenu.RadioItem key={option.value} value={option.value} className={FLOATING_ITEM}>
          <span className="min-w-0 truncate">{option.label}</span>
          <DropdownMenu.ItemIndicator className="ml-auto pl-6">
            <Check size={14} className="text-primary" />
          </DropdownMenu.ItemIndicator>
        </DropdownMenu.RadioItem>
      ))}
    </DropdownMenu.RadioGroup>
  );
}
