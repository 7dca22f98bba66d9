/*
 * Pure calculations on window bounds: one folds a browser report into the last known geometry, the
 * other clamps a size to its limits, and neither changes its arguments.
 */
import type { Protocol } from 'puppeteer-core';
import type { Rect, Size } from '../types';

export interface Geometry {
  bounds: Rect;
  normalBounds: Rect;
  minimised: boolean;
  maximised: boolean;
  fullScreen: boolean;
}

/** Merges the browser's answer into what was known. */
export function readGeometry(before: Geometry, answer: Protocol.Browser.Bounds): Geometry {
  const { left, top, width, height, windowState = 'normal' } = answer;
  // Some systems move minimised windows far off the screen.
  if (windowState === 'minimized') return { ...before, minimised: true };
  // A coordinate of 0 is valid and kept, while a width or height of 0 counts as missing.
  const bounds: Rect = {
    x: left ?? before.bounds.x,
    y: top ?? before.bounds.y,
    width: width || before.bounds.width,
    height: height || before.bounds.height,
  };
  // Maximised and full-screen bounds leave `normalBounds` alone, so the size to return to
  // survives.
  return {
    bounds,
    normalBounds: windowState === 'normal' ? bounds : before.normalBounds,
    minimised: false,
    maximised: windowState === 'maximized',
    fullScreen: windowState === 'fullscreen',
  };
}

/**
 * `fixed` wins over `minimum`; with neither, every size is allowed.
 */
export interface SizeRule {
  minimum?: Size;
  fixed?: Size;
}

/** Returns the nearest allowed size, or undefined if the size is allowed. */
export function correctedSize({ width, height }: Size, { minimum, fixed }: SizeRule): Size | undefined {
  const least = fixed ?? minimum;
  const most = fixed ?? { width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY };
  if (!least) return undefined;
  // With a minimum of 400 × 300, 350 × 500 becomes 400 × 500.
  const allowed = {
    width: Math.min(Math.max(width, least.width), most.width),
    height: Math.min(Math.max(height, least.height), most.height),
  };
  return allowed.width === width && allowed.height === height ? undefined : allowed;
}
