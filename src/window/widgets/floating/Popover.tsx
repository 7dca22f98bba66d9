import { Popover as Radix } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames';
import { FLOATING_PANEL } from './looks';

interface PopoverProps {
  /** The button that opens it. */
  trigger: ReactElement;
  isOpen?: boolean;
  onOpenChange?(isOpen: boolean): void;
  side?: 'top' | 'bottom' | 'left' | 'right';
  align?: 'start' | 'center' | 'end';
  label?: string;
  className?: string;
  children: ReactNode;
}

/** A panel with controls of its own, hanging from its trigger. For plain lists of actions there is `Menu`. */
export function Popover({ trigger, isOpen, onOpenChange, side, align, label, className, children }: PopoverProps) {
  return (
    <Radix.Root open={isOpen} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          side={side}
          align={align}
          sideOffset={4}
          collisionPadding={8}
          aria-label={label}
          className={classNames(FLOATING_PANEL, className)}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
