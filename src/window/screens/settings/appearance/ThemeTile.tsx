/*
 * Draws one theme as a button with a small picture in the theme's own preview colours and its name
 * below. It keeps no state: the parent says whether it is selected or busy and gets the press
 * through `onSelect`.
 */
import { t } from '@window/services/i18n';
import type { ThemeDefinition } from '@window/services/theme';
import { type TextKey, texts } from '@window/texts';
import { classNames } from '@window/widgets';

interface ThemeTileProps {
  theme: ThemeDefinition;
  isSelected: boolean;
  /**
   * Presses are dropped while this is set, though the button keeps the focus.
   */
  isBusy: boolean;
  onSelect(): void;
}

/** A theme as a small window in its colours. */
export function ThemeTile({ theme, isSelected, isBusy, onSelect }: ThemeTileProps) {
  const { id, name, preview } = theme.meta;
  // The order matters: the backdrop, then the side block and the bar, the large block, and the
  // circle.
  const [background, first, second, third] = preview;
  // The cast is unchecked, as a theme's id may have no text of its own. That is why `texts` is
  // asked before `t`, with the theme's `name` as fallback.
  const key = `theme-name-${id}` as TextKey;
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      // Not disabled, because that would drop the focus.
      aria-disabled={isBusy}
      onClick={() => !isBusy && onSelect()}
      className={classNames(
        'flex flex-col overflow-hidden rounded-lg border text-left transition-colors',
        isSelected ? 'border-primary ring-1 ring-primary' : 'hover:bg-surface-hover',
      )}
    >
      <svg viewBox="0 0 80 48" aria-hidden="true" className="h-18 w-full" style={{ background }}>
        <rect x="6" y="7" width="16" height="34" rx="2" fill={first} />
        <rect x="26" y="7" width="48" height="34" rx="2" fill={second} />
        <circle cx="50" cy="20" r="5" fill={third} />
        <rect x="32" y="32" width="36" height="4" rx="2" fill={first} />
      </svg>
      <span className="w-full truncate border-t px-2.5 py-1.5 text-small">{texts[key] ? t(key) : name}</span>
    </button>
  );
}
