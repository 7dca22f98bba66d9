/*
 * Draws the sleeping figure as an inline SVG, with a glow before it and three letters that rise
 * beside it. It has no props or state; movement and colours beyond the fills given here are left
 * to the style classes.
 */
import { t } from '@window/services/i18n';

/** The figure of the default agent, asleep. */
export function DreamingMascot() {
  // The wrapper carries the one label and its parts are hidden from screen readers, so the picture
  // is read as a whole. SVG paints in document order: the lighter shape must follow the body it
  // covers, and the dark strokes come last.
  return (
    <div role="img" aria-label={t('coworkDreamingHeaderTitle')} className="relative mt-auto mb-4">
      <span aria-hidden="true" className="dream-glow" />
      <svg viewBox="0 0 96 76" aria-hidden="true" className="dream-mascot">
        <g stroke="#ff7b58" strokeWidth="3.5" strokeLinecap="round" fill="none">
          <path d="M38 20c0-7-3-12-9-14M58 20c0-7 3-12 9-14" />
        </g>
        <g fill="#f4573a">
          <circle cx="15" cy="45" r="10" />
          <circle cx="81" cy="45" r="10" />
        </g>
        <path d="M48 17c-18 0-30 14-30 30 0 11 5 20 11 25h38c6-5 11-14 11-25 0-16-12-30-30-30z" fill="#ff6a4a" />
        <path
          d="M48 17c-18 0-30 14-30 30 0 2 0 4 .5 6C22 36 34 25 50 25c11 0 20 5 25 12C70 25 60 17 48 17z"
          fill="#ff8d6f"
        />
        <g stroke="#5c1710" strokeWidth="3" strokeLinecap="round" fill="none">
          <path d="M32 48c2 3 8 3 10 0M54 48c2 3 8 3 10 0M45 58c2 1.5 4 1.5 6 0" />
        </g>
      </svg>
      <span aria-hidden="true">
        <span className="dream-letter left-[76%] top-1 text-small">z</span>
        <span className="dream-letter -top-3 left-[88%] text-title">Z</span>
        <span className="dream-letter -top-8 left-[102%] text-heading">Z</span>
      </span>
    </div>
  );
}
