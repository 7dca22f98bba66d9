/*
 * Draws a square button for a picture and wraps it in a tooltip that shows the same label.
 * Caller's classes go to the button, not to the tooltip around it.
 */
import type { ComponentProps } from 'react';
import { classNames } from '../classNames';
import { Tooltip, type TooltipPosition } from '../floating/Tooltip';

const SIZES = { small: 'size-7 rounded-md', medium: 'size-8 rounded-lg' };

interface IconButtonProps extends ComponentProps<'button'> {
  /** Names the action, for the tooltip and for those who cannot see the picture. */
  label: string;
  size?: keyof typeof SIZES;
  tooltipPosition?: TooltipPosition;
}

/**
 * The picture arrives as `children` inside `rest`, so the button element is written without
 * content. Being spread last, `rest` can also replace the type or the `aria-label`.
 */
export function IconButton({ label, size = 'medium', tooltipPosition, className, ...rest }: IconButtonProps) {
  return (
    <Tooltip content={label} position={tooltipPosition} className="shrink-0">
      <button
        type="button"
        aria-label={label}
        className={classNames(
          'inline-flex items-center justify-center text-text-secondary transition-colors hover:bg-surface-hover hover:text-foreground disabled:pointer-events-none disabled:opacity-45',
          SIZES[size],
          className,
        )}
        {...rest}
      />
    </Tooltip>
  );
}
