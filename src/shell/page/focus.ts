import { FOREIGN_FRAME } from '../view/frameKeys';

/** The notice of a click in a frame reaches us this much later than the focus does. */
const NOTICE_MS = 80;
/** On a busy machine it takes this long. */
export const LATE_NOTICE_MS = 1_000;
const TAB_MS = 200;
const TRY_AGAIN_MS = 10;
const MOST_PER_SECOND = 5;

/** Takes the focus back from embedded pages that took it without a click or Tab, because the user types on. */
export function keepFocus(onPressInFrame: (pressed: (frameId: string) => void) => void): void {
  let focused: HTMLElement | undefined;
  let isOurs = document.hasFocus();
  let thief: HTMLIFrameElement | undefined;
  let pressedAt = Number.NEGATIVE_INFINITY;
  let lostAt = Number.NEGATIVE_INFINITY;
  let takenBackAt = Number.NEGATIVE_INFINITY;
  let tabbedAt = Number.NEGATIVE_INFINITY;
  let thefts: number[] = [];
  onPressInFrame(frameId => {
    pressedAt = performance.now();
    const isThief = thief?.getAttribute(FOREIGN_FRAME) === frameId;
    if (isThief && pressedAt - takenBackAt < LATE_NOTICE_MS) thief?.focus(); // it was the user after all
  });
  // Compared with the loss, not with now: a busy page may come to ask long after the click.
  const isPressed = () => pressedAt > lostAt - 2 * NOTICE_MS;

  const takeBack = () => {
    // In other programs our window has no focus to take.
    if (isOurs || isPressed() || !document.hasFocus()) return;
    focused?.blur(); // while page and browser disagree, it would count as focused already
    window.focus();
    if (focused?.isConnected) focused.focus({ preventScroll: true });
    // Nothing tells whether it worked when the page takes it at the same moment.
    setTimeout(takeBack, TRY_AGAIN_MS);
    const now = performance.now();
    const isRepeated = now - takenBackAt < 2 * TRY_AGAIN_MS;
    takenBackAt = now;
    if (isRepeated) return;
    thefts = [...thefts.filter(time => now - time < 1_000), now];
    if (thefts.length <= MOST_PER_SECOND || !thief?.contentWindow) return;
    thefts = [];
    thief.contentWindow.location.href = 'about:blank';
  };

  const look = () => {
    if (document.activeElement instanceof HTMLIFrameElement) thief = document.activeElement;
    // Parts of our own page: the scripts in them are ours, too. A link in them may have led to a foreign page.
    if (thief?.contentDocument || (thief?.hasAttribute('srcdoc') && !thief.hasAttribute(FOREIGN_FRAME))) return;
    // The user can hardly have clicked into a frame that is not under the pointer.
    setTimeout(takeBack, thief?.matches(':hover') ? NOTICE_MS : 0);
  };

  const capture = { capture: true };
  addEventListener(
    'keydown',
    ({ key }) => {
      if (key === 'Tab') tabbedAt = performance.now();
    },
    capture,
  );
  addEventListener(
    'focusin',
    ({ target }) => {
      if (target instanceof HTMLElement && !(target instanceof HTMLIFrameElement)) focused = target;
    },
    capture,
  );
  addEventListener('focus', ({ target }) => {
    if (target === window) isOurs = true;
  });
  // Our window loses the focus to its frames as it does to other programs.
  addEventListener('blur', ({ target }) => {
    if (target !== window) return;
    isOurs = false;
    lostAt = performance.now();
    if (lostAt - tabbedAt < TAB_MS) return;
    setTimeout(look); // during this event, the browser would not give it back
  });
}
