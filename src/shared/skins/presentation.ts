/*
 * Checks an untrusted presentation block and rebuilds it from the parts that passed. Keys and mode
 * come first, then the palette, whose colours are normalised before contrasts are measured, and at
 * last the optional art and effects. One failure refuses the whole block, so callers get a
 * complete presentation or null.
 */
import { isRecord } from '../json';
import { isValueOf } from '../valueOf';
import { getSkinColorContrast, normalizeHexColor } from './color';
import { SkinParticleDensity, SkinPreferredAppearance, SkinPresentationMode } from './vocabulary';

/**
 * Serves both as the source of the palette's type and as the list of keys that are required and
 * allowed. A new name here makes palettes without it invalid.
 */
const COLORS = [
  'canvas',
  'panel',
  'panelRaised',
  'accent',
  'accentForeground',
  'accentAlt',
  'foreground',
  'muted',
  'border',
] as const;

export type SkinPalette = Record<(typeof COLORS)[number], string>;

export interface SkinPresentation {
  mode: SkinPresentationMode;
  /**
   * Always set in a parsed presentation, even if the block doesn't state it.
   */
  preferredAppearance: SkinPreferredAppearance;
  palette: SkinPalette;
  /** The part of the image that stays visible when it is cropped, as fractions of its size. */
  art?: { focusX: number; focusY: number };
  effects?: { particleDensity: SkinParticleDensity };
}

/** Returns null if any part of the block is invalid or unknown. */
export function parseSkinPresentation(value: unknown): SkinPresentation | null {
  if (!hasOnlyKeys(value, ['mode', 'preferredAppearance', 'palette', 'art', 'effects'])) return null;
  if (value.mode !== SkinPresentationMode.ImmersiveShell) return null;

  const palette = parsePalette(value.palette);
  // The contrast is computed from fixed positions in "#rrggbb", so the palette has to be
  // normalised before this.
  if (!palette || !isReadable(palette)) return null;
  const preferredAppearance = inferSkinPreferredAppearance(palette);
  // The block may state the appearance but not choose it: "light" with a dark canvas is refused.
  if (value.preferredAppearance !== undefined && value.preferredAppearance !== preferredAppearance) return null;

  const presentation: SkinPresentation = { mode: value.mode, preferredAppearance, palette };
  // Tests for the key and not for a value, so `art: null` is refused and not treated as absent.
  if ('art' in value) {
    const art = parseArt(value.art);
    if (!art) return null;
    presentation.art = art;
  }
  if ('effects' in value) {
    const effects = parseEffects(value.effects);
    if (!effects) return null;
    presentation.effects = effects;
  }
  return presentation;
}

/**
 * Dark if white stands out more from the canvas than black does. For "#777777" white reaches about
 * 4.48 and black about 4.69, so that grey counts as light, as would a tie.
 */
export function inferSkinPreferredAppearance(palette: Pick<SkinPalette, 'canvas'>): SkinPreferredAppearance {
  const isDark = getSkinColorContrast('#ffffff', palette.canvas) > getSkinColorContrast('#000000', palette.canvas);
  return isDark ? SkinPreferredAppearance.Dark : SkinPreferredAppearance.Light;
}

function parsePalette(value: unknown): SkinPalette | undefined {
  if (!hasOnlyKeys(value, COLORS)) return undefined;
  // A missing name gives undefined here, just as an invalid colour does, and the next line refuses
  // both.
  const colors = COLORS.map(name => [name, normalizeHexColor(value[name])]);
  return colors.every(([, color]) => color) ? Object.fromEntries(colors) : undefined;
}

/**
 * Text needs a ratio of 4.5, muted text and the accent 3, on all three surfaces. Text on the
 * accent is measured against the accent alone.
 */
function isReadable(palette: SkinPalette): boolean {
  const onEverySurface = (color: string, ratio: number) =>
    [palette.canvas, palette.panel, palette.panelRaised].every(
      surface => getSkinColorContrast(color, surface) >= ratio,
    );
  return (
    onEverySurface(palette.foreground, 4.5) &&
    onEverySurface(palette.muted, 3) &&
    onEverySurface(palette.accent, 3) &&
    getSkinColorContrast(palette.accentForeground, palette.accent) >= 4.5
  );
}

function parseArt(value: unknown): SkinPresentation['art'] {
  if (!hasOnlyKeys(value, ['focusX', 'focusY'])) return undefined;
  const { focusX, focusY } = value;
  return isFraction(focusX) && isFraction(focusY) ? { focusX, focusY } : undefined;
}

function parseEffects(value: unknown): SkinPresentation['effects'] {
  if (!hasOnlyKeys(value, ['particleDensity'])) return undefined;
  const { particleDensity } = value;
  return isValueOf(SkinParticleDensity, particleDensity) ? { particleDensity } : undefined;
}

/**
 * Refuses foreign keys but doesn't notice missing ones. The callers find those when they check the
 * values.
 */
function hasOnlyKeys(value: unknown, keys: readonly string[]): value is Record<string, unknown> {
  return isRecord(value) && Object.keys(value).every(key => keys.includes(key));
}

/**
 * Both limits are included. NaN fails, since its comparisons are false.
 */
const isFraction = (value: unknown): value is number => typeof value === 'number' && value >= 0 && value <= 1;
