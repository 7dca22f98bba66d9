/*
 * Draws a head and shoulders in the current text colour, cut to a circle.
 */
import { useId } from 'react';

/** For users without a picture. */
export function UserAvatarIcon({ className }: { className?: string }) {
  // Several can stand on one page.
  const clip = useId();
  // The shoulders reach down to 21.5 + 6.5 = 28, below the box of 24, so the clip is what rounds
  // them off.
  return (
    <svg viewBox="0 0 24 24" className={className} fill="currentColor" aria-hidden="true">
      <clipPath id={clip}>
        <circle cx="12" cy="12" r="12" />
      </clipPath>
      <g clipPath={`url(#${clip})`}>
        <circle cx="12" cy="12" r="12" opacity="0.14" />
        <circle cx="12" cy="9.5" r="4" opacity="0.7" />
        <ellipse cx="12" cy="21.5" rx="8" ry="6.5" opacity="0.7" />
      </g>
    </svg>
  );
}
