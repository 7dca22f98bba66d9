import type { BrowserAnnotationPoint, BrowserAnnotationRect } from '@shared/cowork/browserAnnotations';
import type { Annotator } from './Annotator';
import { rectOf, regionAnchor, selectedTextAnchor } from './page/anchors';
import { Hits, isSelectableTextAt } from './page/hits';

/** Smaller drags are clicks with an unsteady hand. */
const SMALLEST_REGION_PX = 8;
/** The click that ends a drag arrives right after it. */
const CLICK_OF_DRAG_MS = 150;

/** With these the user works on the page, so while annotating the page does not get them. */
const PRESSES = [
  'pointerdown',
  'pointerup',
  'mousedown',
  'mouseup',
  'click',
  'dblclick',
  'auxclick',
  'contextmenu',
  'touchstart',
  'touchend',
  'dragstart',
];

/** The page hears these unless they concern our layer. */
const OTHERS = [
  'mousemove',
  'pointermove',
  'mouseover',
  'mouseout',
  'pointerover',
  'pointerout',
  'wheel',
  'scroll',
  'keydown',
  'keypress',
  'keyup',
  'beforeinput',
  'input',
  'compositionstart',
  'compositionupdate',
  'compositionend',
  'cut',
  'copy',
  'paste',
  'focus',
  'blur',
  'focusin',
  'focusout',
  'toggle',
  'close',
];

export const HEARD_EVENTS = [...PRESSES, ...OTHERS];

type TextField = HTMLInputElement | HTMLTextAreaElement;
const isTextField = (element: HTMLElement | undefined): element is TextField =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && element.type === 'text');

/** Turns what the user does on the page into annotations. */
export class PageEvents {
  private readonly annotator: Annotator;
  private readonly hits = new Hits();
  private regionStart: BrowserAnnotationPoint | undefined;
  private ignoreOutsideClickUntil = 0;
  /** What stood in each field of the layer when it got the focus, or what the user has typed since. */
  private readonly typed = new WeakMap<TextField, string>();
  private isTyping = false;
  /** Keys that went down in the layer. Saving closes it before they come up, and the page must not hear that either. */
  private readonly heldKeys = new Set<string>();

  constructor(annotator: Annotator) {
    this.annotator = annotator;
    annotator.layer.onFocus(field => {
      if (isTextField(field)) this.typed.set(field, field.value);
    });
  }

  release(): void {
    this.hits.release();
  }

  hear(event: Event): void {
    const { layer } = this.annotator;
    const isOurs = layer.isTargetOf(event);
    if (isOurs && event.type === 'keydown') this.heldKeys.add((event as KeyboardEvent).code);
    const isReleased = event.type === 'keyup' && this.heldKeys.delete((event as KeyboardEvent).code);
    if (isOurs || isReleased || layer.isLeftOrEnteredBy(event)) {
      event.stopImmediatePropagation();
      if (isOurs && event.isTrusted) this.handOn(event);
      return;
    }
    // The page can make events itself, but only the user annotates.
    if (!event.isTrusted) return;
    if (event instanceof KeyboardEvent) this.onKey(event);
    else if (event instanceof MouseEvent) this.onMouse(event);
    else if (PRESSES.includes(event.type)) event.stopImmediatePropagation();
    else if (event.type === 'scroll') this.annotator.redraw();
    // A dialog or popover of the page may now cover the layer, or have taken it along.
    else if (event.type === 'toggle' || event.type === 'close') layer.raise();
    // The window may have taken the focus for a moment, before it heard that the user had clicked here.
    else if (event.type === 'focus' && event.target === window) this.annotator.returnFocus();
  }

  /** The event ended before it reached the layer, so that the page could not hear it on its way. */
  private handOn(event: Event): void {
    const { layer } = this.annotator;
    if (event instanceof KeyboardEvent) this.onKey(event);
    const field = layer.focused;
    if (event.type === 'beforeinput' && isTextField(field)) {
      this.typed.set(field, field.value);
      this.isTyping = true;
    } else if (event.type === 'input' && isTextField(field)) {
      // A page's script can write into the focused field, but without this announcement.
      if (!this.isTyping) {
        field.value = this.typed.get(field) ?? '';
        return;
      }
      this.isTyping = false;
      this.typed.set(field, field.value);
    }
    const inner = layer.find(event);
    if (!inner) return;
    const copy =
      event instanceof KeyboardEvent
        ? new KeyboardEvent(event.type, { key: event.key, bubbles: true })
        : new Event(event.type, { bubbles: true });
    inner.dispatchEvent(copy);
  }

  private onKey(event: KeyboardEvent): void {
    const { annotator } = this;
    if (event.type !== 'keydown' || event.isComposing) return;
    if (event.key === 'Escape') {
      if (annotator.isEditing) annotator.closeEditor();
      else annotator.askToClose();
    } else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      annotator.save();
    }
  }

  private onMouse(event: MouseEvent): void {
    const { annotator } = this;
    if (event.type === 'mousemove') this.onMove(event);
    // With Shift the user works on the page as usual.
    if (!PRESSES.includes(event.type) || event.shiftKey) return;
    event.stopImmediatePropagation();
    if (annotator.isCapturing) {
      if (event.type !== 'mousedown') event.preventDefault();
    } else if (event.type === 'mousedown') this.onPress(event);
    else if (event.type === 'mouseup') this.onRelease(event);
    else if (event.type === 'click') this.onClick(event);
    else if (event.type !== 'pointerdown' && event.type !== 'pointerup') event.preventDefault();
  }

  private onMove(event: MouseEvent): void {
    const { annotator } = this;
    if (annotator.isCapturing || annotator.isEditing) return;
    if (this.regionStart) {
      annotator.layer.showHighlight(spanned(this.regionStart, event));
      return;
    }
    const element = this.hits.elementAt(event);
    const rect = element && rectOf(element);
    if (rect?.width && rect.height) annotator.layer.showHighlight(rect);
  }

  private onPress(event: MouseEvent): void {
    if (event.button !== 0 || this.annotator.isEditing) return;
    // A drag over text selects it, any other one marks a region.
    if (isSelectableTextAt(event.clientX, event.clientY)) return;
    event.preventDefault();
    this.regionStart = { x: event.clientX, y: event.clientY };
  }

  private onRelease(event: MouseEvent): void {
    const { annotator, regionStart } = this;
    this.regionStart = undefined;
    if (event.button !== 0 || annotator.isEditing) return;
    const anchor = regionStart ? this.findRegion(regionStart, event) : selectedTextAnchor(rootOf(event));
    if (!anchor) return;
    event.preventDefault();
    annotator.annotate(anchor);
    this.ignoreOutsideClickUntil = performance.now() + CLICK_OF_DRAG_MS;
  }

  private findRegion(start: BrowserAnnotationPoint, end: MouseEvent) {
    const rect = spanned(start, end);
    const isLarge = rect.width >= SMALLEST_REGION_PX && rect.height >= SMALLEST_REGION_PX;
    return isLarge ? regionAnchor(rect) : undefined;
  }

  private onClick(event: MouseEvent): void {
    const { annotator } = this;
    event.preventDefault();
    if (annotator.isEditing) {
      if (performance.now() >= this.ignoreOutsideClickUntil) annotator.closeEditor();
      return;
    }
    const element = this.hits.elementAt(event);
    if (element) annotator.annotateElement(element);
  }
}

const rootOf = (event: Event): Node => {
  const [target] = event.composedPath();
  return target instanceof Node ? target.getRootNode() : document;
};

function spanned(start: BrowserAnnotationPoint, { clientX, clientY }: MouseEvent): BrowserAnnotationRect {
  return {
    x: Math.min(start.x, clientX),
    y: Math.min(start.y, clientY),
    width: Math.abs(clientX - start.x),
    height: Math.abs(clientY - start.y),
  };
}
