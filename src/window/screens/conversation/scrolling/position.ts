/** Pixels. Nearer to the end than this, the view follows it. */
const FOLLOW_DISTANCE = 80;
/** After scrolling away, the reader must reach the very end before the view follows again. */
export const REATTACH_DISTANCE = 2;

export const distanceToBottomOf = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight;

export const shouldAutoScrollForPosition = (distanceToBottom: number, isDetached: boolean) =>
  distanceToBottom <= (isDetached ? REATTACH_DISTANCE : FOLLOW_DISTANCE);

/** Whether something within the conversation takes a turn of the wheel for itself. */
export function isWheelHandledByNestedScroller(
  target: EventTarget | null,
  conversation: HTMLElement,
  deltaY: number,
): boolean {
  let element = target instanceof Element ? target : null;
  for (; element && element !== conversation; element = element.parentElement) {
    if (element.scrollHeight <= element.clientHeight) continue;
    const { overflowY, overscrollBehaviorY } = getComputedStyle(element);
    if (overflowY !== 'auto' && overflowY !== 'scroll') continue;
    if (overscrollBehaviorY !== 'auto' || canScrollElementInWheelDirection(element, deltaY)) return true;
  }
  return false;
}

function canScrollElementInWheelDirection({ scrollTop, scrollHeight, clientHeight }: Element, deltaY: number) {
  return deltaY < 0 ? scrollTop > 1 : scrollTop + clientHeight < scrollHeight - 1;
}
