import { Popover as Radix } from 'radix-ui';
import type { ReactElement, ReactNode, RefObject } from 'react';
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
  /** Receives the focus when the panel closes; the trigger by default. */
  returnFocusTo?: RefObject<HTMLElement | null>;
  children: ReactNode;
}

/** A panel with controls of its own, hanging from its trigger. For plain lists of actions there is `Menu`. */
export function Popover(props: PopoverProps) {
  const { trigger, isOpen, onOpenChange, side, align, label, className, returnFocusTo, children } = props;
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
          onCloseAutoFocus={event => {
            // A click elsewhere has already moved the focus.
            if (!returnFocusTo?.current || document.activeElement !== document.body) return;
            event.preventDefault();
            returnFocusTo.current.focus();
          }}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
