/*
 * Offers two controls for the scale of a picture, a badge and a row of buttons. Neither keeps a
 * scale of its own: they show the one they get and report the wanted one through `onChange`.
 */
import { classNames } from '@window/widgets';

/**
 * These limits hold for the wheel in `PictureView` as well, so both ways of zooming end at the
 * same sizes.
 */
export const MIN_SCALE = 0.1;
export const MAX_SCALE = 5;
const STEP = 0.1;

interface PictureZoomProps {
  scale: number;
  onChange(scale: number): void;
}

const PLACE = 'absolute right-3 bottom-3 flex rounded-md border bg-surface-raised text-small shadow-floating';
const BUTTON = 'px-2.5 py-1 hover:bg-surface-hover disabled:pointer-events-none disabled:opacity-45';

/**
 * Rounding also hides what adding steps of 0.1 leaves behind: 1.2000000000000002 reads as 120%.
 */
const percentOf = (scale: number) => `${Math.round(scale * 100)}%`;

/** Only there while the picture has another size than at first, and leads back to that. */
export function ZoomBadge({ scale, onChange }: PictureZoomProps) {
  if (scale === 1) return null;
  return (
    <button type="button" className={classNames(PLACE, BUTTON)} onClick={() => onChange(1)}>
      {percentOf(scale)}
    </button>
  );
}

/**
 * The wheel can leave a scale between two steps. From 0.15 the minus button would lead to 0.05, so
 * the result is held at 0.1, where the button is disabled.
 */
export function ZoomButtons({ scale, onChange }: PictureZoomProps) {
  return (
    <div className={PLACE}>
      <button
        type="button"
        className={BUTTON}
        disabled={scale <= MIN_SCALE}
        onClick={() => onChange(Math.max(MIN_SCALE, scale - STEP))}
      >
        −
      </button>
      <button type="button" className={classNames(BUTTON, 'min-w-14')} onClick={() => onChange(1)}>
        {percentOf(scale)}
      </button>
      <button
        type="button"
        className={BUTTON}
        disabled={scale >= MAX_SCALE}
        onClick={() => onChange(Math.min(MAX_SCALE, scale + STEP))}
      >
        +
      </button>
    </div>
  );
}
