export const DROPDOWN_WIDTH = 300;
export const MODEL_ITEM_HEIGHT = 36;
const DROPDOWN_VIEWPORT_MARGIN = 8;
const DROPDOWN_TRIGGER_GAP = 4;
const DROPDOWN_TABS_BLOCK_HEIGHT = 49;
const DROPDOWN_FOOTER_HEIGHT = 33;
const DROPDOWN_BORDER_HEIGHT = 2;
const LIST_MAX_HEIGHT = 288;
/** Three rows and the padding. */
const LIST_MIN_HEIGHT = 116;

const HOVER_CARD_WIDTH = 220;
const HOVER_CARD_GAP = 8;
const HOVER_CARD_VIEWPORT_MARGIN = 8;

export function resolveDropdownListMaxHeight(
  availableSpace: number,
  hasGroupTabs: boolean,
  hasCurrentModelFooter: boolean,
): number {
  const chrome =
    DROPDOWN_BORDER_HEIGHT +
    (hasGroupTabs ? DROPDOWN_TABS_BLOCK_HEIGHT : 0) +
    (hasCurrentModelFooter ? DROPDOWN_FOOTER_HEIGHT : 0);
  return Math.min(LIST_MAX_HEIGHT, Math.max(LIST_MIN_HEIGHT, availableSpace - chrome));
}

/** From here on the menus beside this list have room below, so it opens there too. */
const ENOUGH_SPACE = 220;

/** Below the trigger if there is enough space, otherwise where there is more. */
export function chooseDropdownSide(trigger: DOMRect, viewportHeight: number) {
  const edge = DROPDOWN_VIEWPORT_MARGIN + DROPDOWN_TRIGGER_GAP;
  const above = trigger.top - edge;
  const below = viewportHeight - trigger.bottom - edge;
  return below < ENOUGH_SPACE && above > below
    ? { side: 'top' as const, space: above }
    : { side: 'bottom' as const, space: below };
}

/** If the card is taller than the window, its top stays visible. */
export function resolveHoverCardTop(
  desiredTop: number,
  cardHeight: number,
  viewportHeight: number,
  viewportMargin = HOVER_CARD_VIEWPORT_MARGIN,
): number {
  const lowest = viewportHeight - cardHeight - viewportMargin;
  return Math.max(viewportMargin, Math.min(desiredTop, lowest));
}

/** Right of the list, or left of it where the window ends. */
export function placeHoverCard(list: DOMRect, viewportWidth: number) {
  const fits = viewportWidth - list.right >= HOVER_CARD_WIDTH + HOVER_CARD_GAP;
  const left = fits ? list.right + HOVER_CARD_GAP : list.left - HOVER_CARD_GAP - HOVER_CARD_WIDTH;
  return { left, width: HOVER_CARD_WIDTH };
}
