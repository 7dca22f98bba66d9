/*
 * Draws the default agent's face as an inline SVG that screen readers skip and whose size is left
 * to className.
 */
import { useId } from 'react';

export function DefaultAgentIcon({ className }: { className?: string }) {
  // The fill finds its gradient by id in the whole document, so each icon needs an id of its own.
  // With a fixed one, several icons would depend on the gradient of the first.
  const gradientId = useId();
  return (
    <svg viewBox="0 0 24 24" fill="none" aria-hidden="true" className={className}>
      <defs>
        <linearGradient id={gradientId} x1="4.2" y1="3.2" x2="20.2" y2="21.2" gradientUnits="userSpaceOnUse">
          <stop stopColor="#ff7b58" />
          <stop offset="0.46" stopColor="#ff3d24" />
          <stop offset="1" stopColor="#d92216" />
        </linearGradient>
      </defs>
      <rect x="2" y="2" width="20" height="20" rx="6" fill={`url(#${gradientId})`} />
      <g fill="#fff" opacity="0.96">
        <ellipse cx="6.9" cy="12.4" rx="1.7" ry="2.3" />
        <ellipse cx="17.1" cy="12.4" rx="1.7" ry="2.3" />
        <path d="M12 7.6c-2.5 0-4 1.9-4 4.4 0 2 .9 3.8 2.1 4.6h3.8c1.2-.8 2.1-2.6 2.1-4.6 0-2.5-1.5-4.4-4-4.4z" />
      </g>
      <path d="M10.2 18.4h3.6" stroke="#fff" strokeWidth="1.3" strokeLinecap="round" />
      <path d="M10.9 7.8c-.1-1.4-.7-2.2-1.8-2.6M13.1 7.8c.1-1.4.7-2.2 1.8-2.6" stroke="#fff" strokeWidth="1.05" />
    </svg>
  );
}
