import type { Protocol } from 'puppeteer-core';
import type { Rect, Size } from '../types';

export interface Geometry {
  bounds: Rect;
  normalBounds: Rect;
  minimised: boolean;
  maximised: boolean;
  fullScreen: boolean;
}

/** What the browser says of a window, over what was known before. */
export function readGeometry(before: Geometry, answer: Protocol.Browser.Bounds): Geometry {
  const { left, top, width, height, windowState = 'normal' } = answer;
  const minimised = windowState === 'minimized';
  const bounds: Rect = {
    x: left ?? before.bounds.x,
    y: top ?? before.bounds.y,
    width: width || before.bounds.width,
    height: height || before.bounds.height,
  };
  return {
    // Some systems put minimised windows far outside the screen.
    bounds: minimised ? before.bounds : bounds,
    normalBounds: windowState === 'normal' ? bounds : before.normalBounds,
    minimised,
    maximised: minimised ? before.maximised : windowState === 'maximized',
    fullScreen: minimised ? before.fullScreen : windowState === 'fullscreen',
  };
}

/** The size that a window gets when it is below its minimum. */
export function raisedSize({ width, height }: Size, minimum: Size | undefined): Size | undefined {
  if (!minimum || (width >= minimum.width && height >= minimum.height)) return undefined;
  return { width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) };
}
