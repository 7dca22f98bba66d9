/**
 * Draws a faint ring with a stronger quarter arc in the current text colour; any spinning must
 * come from className.
 */
export function LoadingIcon({ className }: { className?: string }) {
  return (
    <svg
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.35"
      aria-hidden="true"
      className={className}
    >
      <circle cx="8" cy="8" r="5.25" strokeOpacity="0.22" />
      <path d="M13.25 8A5.25 5.25 0 0 1 8 13.25" strokeLinecap="round" />
    </svg>
  );
}
