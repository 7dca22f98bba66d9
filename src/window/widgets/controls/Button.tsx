/*
 * Styles a native button by look and size and hands the remaining button props on. The caller's
 * classes are added after those of the look and size rather than replacing them.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../classNames';

const LOOKS = {
  /** For the main action of a view. */
  primary: 'bg-primary text-primary-foreground hover:opacity-90',
  plain: 'border bg-surface-raised hover:bg-surface-hover',
  /** Among text and in bars. */
  quiet: 'text-text-secondary hover:bg-surface-hover hover:text-foreground',
  danger: 'bg-danger text-primary-foreground hover:opacity-90',
};

const SIZES = {
  small: 'h-7 gap-1.5 rounded-md px-2.5 text-small',
  medium: 'h-8 gap-2 rounded-lg px-3.5',
  large: 'h-10 gap-2 rounded-lg px-5',
};

interface ButtonProps extends ComponentProps<'button'> {
  look?: keyof typeof LOOKS;
  size?: keyof typeof SIZES;
  icon?: ReactNode;
}

/**
 * `rest` is spread after the default type, so `type="submit"` from a caller takes effect. Without
 * that default, a button inside a form would submit it, as HTML prescribes.
 */
export function Button({ look = 'plain', size = 'medium', icon, className, children, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      className={classNames(
        'inline-flex shrink-0 items-center justify-center font-medium whitespace-nowrap transition-[background-color,color,opacity] disabled:pointer-events-none disabled:opacity-45',
        LOOKS[look],
        SIZES[size],
        className,
      )}
      {...rest}
    >
      {icon}
      {children}
    </button>
  );
}
