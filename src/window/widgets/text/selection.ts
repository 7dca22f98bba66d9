/** Where to place a button for selected text, in the coordinates of the element that it is drawn in. */

/** Returns the first selected line that has a size. */
export const getSelectionAnchorRect = (range: Range): DOMRect =>
  [...range.getClientRects()].find(({ width, height }) => width > 0 && height > 0) ?? range.getBoundingClientRect();

/** Returns the centre of what is placed there. It stays inside the container. */
export function getSelectedTextActionLeft(anchor: DOMRect, container: HTMLElement, halfWidth: number): number {
  const centre = anchor.left - container.getBoundingClientRect().left + anchor.width / 2;
  const half = Math.min(halfWidth, Math.max(0, (container.clientWidth - 16) / 2));
  return Math.min(container.clientWidth - half, Math.max(half, centre));
}

export function getSelectedTextActionTop(anchor: DOMRect, container: HTMLElement): number {
  const { scrollTop, clientHeight } = container;
  const above = scrollTop + anchor.top - container.getBoundingClientRect().top - 42;
  return Math.min(scrollTop + clientHeight - 48, Math.max(scrollTop + 8, above));
}
