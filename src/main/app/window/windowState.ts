/*
 * Turns whatever was stored about the window into bounds for one of the connected displays. The
 * stored value is checked and rounded, a work area is chosen for it, and then size and position
 * are fitted into that area. Without a usable stored value, a default size is centred on the first
 * area. The first area is also the fallback when no other matches, so the order of the list
 * matters.
 */
import type { Rect } from '@shell/types';

export interface AppWindowState {
  x?: number;
  y?: number;
  width: number;
  height: number;
  isMaximized: boolean;
}

export type InitialWindowState = Required<AppWindowState>;

export const AppWindowStoreKey = { State: 'app_window_state' } as const;
export const MIN_APP_WINDOW_WIDTH = 800;
export const MIN_APP_WINDOW_HEIGHT = 600;
const DEFAULT_APP_WINDOW_WIDTH = 1280;
const DEFAULT_APP_WINDOW_HEIGHT = 800;
const DEFAULT_WINDOW_SCREEN_MARGIN = 24;
const FALLBACK_WORK_AREA: Rect = { x: 0, y: 0, width: 1280, height: 800 };

/**
 * A size that is missing, not finite or not positive rejects the whole value, while a bad `x` or
 * `y` is only left out. `isMaximized` has to be exactly `true`.
 */
export function normalizeAppWindowState(value: unknown): AppWindowState | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  const { x, y, width, height, isMaximized } = value as Record<string, unknown>;
  if (!isFiniteNumber(width) || !isFiniteNumber(height) || width <= 0 || height <= 0) return undefined;
  return {
    ...(isFiniteNumber(x) && { x: Math.round(x) }),
    ...(isFiniteNumber(y) && { y: Math.round(y) }),
    width: Math.round(width),
    height: Math.round(height),
    isMaximized: isMaximized === true,
  };
}

/** Returns the window's last position, adjusted to the connected displays and the minimum size. */
export function resolveInitialAppWindowState(storedValue: unknown, workAreas: Rect[]): InitialWindowState {
  const areas = usableWorkAreas(workAreas);
  const stored = normalizeAppWindowState(storedValue);
  return stored ? fitInto(chooseWorkArea(stored, areas), stored) : defaultState(areas[0]!);
}

/**
 * Never returns an empty list, which is why callers may read `areas[0]!`.
 */
function usableWorkAreas(areas: Rect[]): Rect[] {
  const usable = areas
    .map(({ x, y, width, height }) => ({
      x: Math.round(x),
      y: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    }))
    .filter(area => area.width > 0 && area.height > 0);
  return usable.length > 0 ? usable : [FALLBACK_WORK_AREA];
}

function defaultState(area: Rect): InitialWindowState {
  const { width, height } = scaleInto(area, DEFAULT_APP_WINDOW_WIDTH, DEFAULT_APP_WINDOW_HEIGHT);
  return { ...centre(area, width, height), width, height, isMaximized: false };
}

/**
 * Shrinks both sides by one factor and never enlarges beyond the minimum size. On a 1366×728 area,
 * 1280×800 gets the factor min(1, 1318/1280, 680/800) = 0.85 and becomes 1088×680. The minimum
 * wins over the margins, even if that changes the proportions.
 */
function scaleInto(area: Rect, width: number, height: number) {
  const margins = 2 * DEFAULT_WINDOW_SCREEN_MARGIN;
  const scale = Math.min(
    1,
    Math.max(MIN_APP_WINDOW_WIDTH, area.width - margins) / width,
    Math.max(MIN_APP_WINDOW_HEIGHT, area.height - margins) / height,
  );
  return {
    width: Math.max(MIN_APP_WINDOW_WIDTH, Math.round(width * scale)),
    height: Math.max(MIN_APP_WINDOW_HEIGHT, Math.round(height * scale)),
  };
}

function centre(area: Rect, width: number, height: number) {
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
  };
}

function chooseWorkArea(stored: AppWindowState, areas: Rect[]): Rect {
  const { x, y, width, height } = stored;
  if (x === undefined || y === undefined) return areas[0]!;
  // The display that holds the window's centre is preferred to one that the window merely
  // overlaps.
  return (
    areas.find(area => contains(area, x + width / 2, y + height / 2)) ??
    areas.find(area => overlaps(area, { x, y, width, height })) ??
    areas[0]!
  );
}

function fitInto(area: Rect, stored: AppWindowState): InitialWindowState {
  const start: Rect = {
    x: stored.x ?? area.x,
    y: stored.y ?? area.y,
    width: Math.max(MIN_APP_WINDOW_WIDTH, stored.width),
    height: Math.max(MIN_APP_WINDOW_HEIGHT, stored.height),
  };
  const scaled = scaleInto(area, start.width, start.height);
  const width = Math.min(scaled.width, Math.max(MIN_APP_WINDOW_WIDTH, area.width));
  const height = Math.min(scaled.height, Math.max(MIN_APP_WINDOW_HEIGHT, area.height));
  // A window without a full position, or one outside the area, is centred instead of being pushed
  // to an edge.
  const visible = stored.x !== undefined && stored.y !== undefined && overlaps(area, start);
  const position = visible ? start : centre(area, width, height);
  return {
    x: clamp(position.x, area.x, area.x + area.width - width),
    y: clamp(position.y, area.y, area.y + area.height - height),
    width,
    height,
    isMaximized: stored.isMaximized,
  };
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

function contains(area: Rect, x: number, y: number) {
  return x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height;
}

/**
 * The comparisons are strict, so areas that only touch don't overlap.
 */
function overlaps(a: Rect, b: Rect) {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

/**
 * If `to` is less than `from`, `from` wins, so a window larger than its area starts at the area's
 * left or top edge.
 */
function clamp(value: number, from: number, to: number) {
  return Math.max(from, Math.min(value, to));
}
