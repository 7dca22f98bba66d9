/**
 * Computes where the side chat's panel lies and how large it is, as pure functions over numbers.
 * Opening, moving and resizing all end in `clampCoworkBtwPanelGeometry`, so their results obey the
 * same limits. Size is settled there before position, since the furthest allowed x and y depend on
 * it. Where the viewport cannot hold the usual minimum size, the minimum shrinks with it.
 */
export interface Size {
  width: number;
  height: number;
}

export interface CoworkBtwPanelGeometry extends Size {
  /**
   * The left edge, counted from the left of the viewport, just as `y` counts from its top.
   */
  x: number;
  y: number;
}

export const CoworkBtwResizeDirection = {
  Left: 'left',
  Right: 'right',
  Top: 'top',
  Bottom: 'bottom',
  TopLeft: 'top-left',
  TopRight: 'top-right',
  BottomLeft: 'bottom-left',
  BottomRight: 'bottom-right',
} as const;
export type CoworkBtwResizeDirection = (typeof CoworkBtwResizeDirection)[keyof typeof CoworkBtwResizeDirection];

const COWORK_BTW_PANEL_DEFAULT_WIDTH = 380;
const COWORK_BTW_PANEL_DEFAULT_HEIGHT = 460;
const COWORK_BTW_PANEL_MIN_WIDTH = 300;
const COWORK_BTW_PANEL_MIN_HEIGHT = 260;
/** Between the panel and the edges of its viewport. */
const COWORK_BTW_PANEL_MARGIN = 12;
/** Between the panel and what it opens from. */
const COWORK_BTW_PANEL_ANCHOR_GAP = 8;

/** Opens just above an element, with the right edges aligned, otherwise in the corner at the bottom right. */
export function getInitialCoworkBtwPanelGeometry(
  viewport: Size,
  anchor?: Pick<DOMRect, 'right' | 'top'>,
): CoworkBtwPanelGeometry {
  const width = COWORK_BTW_PANEL_DEFAULT_WIDTH;
  const height = COWORK_BTW_PANEL_DEFAULT_HEIGHT;
  const right = anchor ? anchor.right : viewport.width - COWORK_BTW_PANEL_MARGIN;
  const bottom = anchor ? anchor.top - COWORK_BTW_PANEL_ANCHOR_GAP : viewport.height - COWORK_BTW_PANEL_MARGIN;
  // An anchor with right 700 and top 600 gives x = 700 - 380 = 320 and y = 600 - 8 - 460 = 132. An
  // anchor near an edge may give a place outside, which the clamp corrects.
  return clampCoworkBtwPanelGeometry({ x: right - width, y: bottom - height, width, height }, viewport);
}

/** Keeps the panel inside its viewport. In a small one it becomes smaller than usual. */
export function clampCoworkBtwPanelGeometry(geometry: CoworkBtwPanelGeometry, viewport: Size): CoworkBtwPanelGeometry {
  const available = availableIn(viewport);
  const smallest = smallestIn(viewport);
  const width = clamp(geometry.width, smallest.width, available.width);
  const height = clamp(geometry.height, smallest.height, available.height);
  const margin = COWORK_BTW_PANEL_MARGIN;
  return {
    x: clamp(geometry.x, margin, viewport.width - margin - width),
    y: clamp(geometry.y, margin, viewport.height - margin - height),
    width,
    height,
  };
}

/**
 * Moves just the edges named by the direction and leaves the opposite ones where they are. The
 * deltas count from `geometry`, so a caller must pass the geometry from the start of the drag
 * together with the total distance.
 */
export function resizeCoworkBtwPanelGeometry(
  geometry: CoworkBtwPanelGeometry,
  deltaX: number,
  deltaY: number,
  direction: CoworkBtwResizeDirection,
  viewport: Size,
): CoworkBtwPanelGeometry {
  // Clamped first, so that the limits below are in order: the fixed edge then leaves room for the
  // smallest size.
  const { x, y, width, height } = clampCoworkBtwPanelGeometry(geometry, viewport);
  const smallest = smallestIn(viewport);
  const margin = COWORK_BTW_PANEL_MARGIN;
  let [left, right, top, bottom] = [x, x + width, y, y + height];
  // The substring test lets a corner such as `top-left` match here and again for the vertical
  // edge. Limiting the edge itself, not the width, keeps the panel from sliding once it is at its
  // smallest: with x 100 and width 400, a delta of 500 stops at 500 - 300 = 200.
  if (direction.includes('left')) left = clamp(x + deltaX, margin, right - smallest.width);
  else if (direction.includes('right')) right = clamp(right + deltaX, x + smallest.width, viewport.width - margin);
  if (direction.includes('top')) top = clamp(y + deltaY, margin, bottom - smallest.height);
  else if (direction.includes('bottom')) {
    bottom = clamp(bottom + deltaY, y + smallest.height, viewport.height - margin);
  }
  return clampCoworkBtwPanelGeometry({ x: left, y: top, width: right - left, height: bottom - top }, viewport);
}

/**
 * Never negative, even if the viewport is narrower than its two margins.
 */
const availableIn = ({ width, height }: Size): Size => ({
  width: Math.max(0, width - 2 * COWORK_BTW_PANEL_MARGIN),
  height: Math.max(0, height - 2 * COWORK_BTW_PANEL_MARGIN),
});

function smallestIn(viewport: Size): Size {
  const available = availableIn(viewport);
  return {
    width: Math.min(COWORK_BTW_PANEL_MIN_WIDTH, available.width),
    height: Math.min(COWORK_BTW_PANEL_MIN_HEIGHT, available.height),
  };
}

/**
 * If `most` is below `least`, `least` wins. In a tiny viewport the panel therefore stays at the
 * margin and runs over the far edge.
 */
const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));
