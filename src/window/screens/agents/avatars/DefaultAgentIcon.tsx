/*
 * Draws the default agent's tile as an inline SVG: a white figure on a rounded square with a red
 * gradient.
 */
import { useId } from 'react';

export function DefaultAgentIcon({ className }: { className?: string }) {
  // The fill looks its gradient up by id in the whole document, where several of these icons may
  // stand at once. An id of its own ties each square to its own gradient, even after another icon
  // is removed.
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
        <circle cx="6.9" cy="11.2" r="1.9" />
        <circle cx="17.1" cy="11.2" r="1.9" />
        <path d="M12 8.2c-2.9 0-4.6 2.1-4.6 4.6 0 1.5.5 2.9 1.3 3.9h6.6c.8-1 1.3-2.4 1.3-3.9 0-2.5-1.7-4.6-4.6-4.6z" />
      </g>
      <g stroke="#fff" strokeLinecap="round">
        <path d="M9.6 18.6h4.8" strokeWidth="1.3" />
        <path d="M10.6 8.3c0-1.5-.6-2.5-1.8-3M13.4 8.3c0-1.5.6-2.5 1.8-3" strokeWidth="1.05" />
      </g>
    </svg>
  );
}
