import type { ReactNode } from 'react';

export type Glyph = (props: { className?: string }) => ReactNode;

/** An outline in the current colour; size and colour come from the caller. */
export function outlineGlyph(grid: number, strokeWidth: number, drawing: ReactNode): Glyph {
  return ({ className }) => (
    <svg
      viewBox={`0 0 ${grid} ${grid}`}
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      className={className}
    >
      {drawing}
    </svg>
  );
}
