/*
 * Lists the text keys of the start-up tips and reads from session storage which one to begin with,
 * falling back to the first.
 */
import type { TextKey } from '@window/texts';

/**
 * The order counts: stored indexes and dots refer to positions.
 */
export const TIP_KEYS = [
  'engineStartingTip1',
  'engineStartingTip2',
  'engineStartingTip3',
  'engineStartingTip4',
  'engineStartingTip5',
  'engineStartingTip6',
] as const satisfies readonly TextKey[];

/** The page's start-up screen stores there which tip it showed. */
const SPLASH_TIP_INDEX_STORAGE_KEY = 'crubel-splash-tip-index';

export function readSplashTipIndex(): number {
  try {
    const index = Number(sessionStorage.getItem(SPLASH_TIP_INDEX_STORAGE_KEY) || 0);
    return Number.isInteger(index) && index >= 0 && index < TIP_KEYS.length ? index : 0;
  } catch {
    // Browsers may throw on access to storage; the tips then begin at the first.
    return 0;
  }
}
