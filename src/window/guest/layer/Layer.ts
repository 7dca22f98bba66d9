import type { BrowserAnnotationPoint, BrowserAnnotationRect } from '@shared/cowork/browserAnnotations';
import { create } from './create';
import { LAYER_ATTRIBUTE, LAYER_STYLES, MARKER_SIZE } from './styles';

/** What is drawn over the page. Neither the page's styles nor its scripts reach into it. */
export class Layer {
  private readonly host = create('div', { popover: 'manual' });
  private readonly tree: ShadowRoot;
  private readonly highlight = create('div', { className: 'highlight', hidden: true });
  private readonly markers = create('div');
  private readonly pendingMarker = create('div', { className: 'marker', hidden: true });

  constructor(card: HTMLElement) {
    this.host.setAttribute(LAYER_ATTRIBUTE, 'true');
    this.tree = this.host.attachShadow({ mode: 'closed' });
    // A page may forbid style elements.
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(LAYER_STYLES);
    this.tree.adoptedStyleSheets = [sheet];
    this.tree.append(this.highlight, this.markers, this.pendingMarker, card);
    this.raise();
  }

  /** Puts the layer above everything else. Below a modal dialog it would be covered and dead. */
  raise(): void {
    const focused = this.focused;
    const place = findTopmostDialog() ?? document.documentElement;
    if (this.host.parentNode !== place) place.append(this.host);
    else if (this.host.matches(':popover-open')) this.host.hidePopover();
    this.host.showPopover();
    focused?.focus();
  }

  /** The page may have drawn itself anew. */
  keep(): void {
    if (!this.host.isConnected) this.raise();
  }

  remove(): void {
    this.host.remove();
  }

  isTargetOf({ target }: Event): boolean {
    return target === this.host;
  }

  isLeftOrEnteredBy(event: Event): boolean {
    return 'relatedTarget' in event && event.relatedTarget === this.host;
  }

  onFocus(focused: (element: HTMLElement) => void): void {
    this.tree.addEventListener('focusin', ({ target }) => focused(target as HTMLElement));
  }

  get focused(): HTMLElement | undefined {
    return this.tree.activeElement instanceof HTMLElement ? this.tree.activeElement : undefined;
  }

  /** Returns the element of the layer that an event is meant for. */
  find(event: Event): Element | undefined {
    // A click that was made with the keyboard has no place.
    const isAtPlace = event instanceof MouseEvent && (event.detail > 0 || event.type !== 'click');
    const found = isAtPlace ? this.tree.elementFromPoint(event.clientX, event.clientY) : this.focused;
    return found ?? undefined;
  }

  showHighlight(rect: BrowserAnnotationRect | undefined): void {
    this.highlight.hidden = !rect;
    if (!rect) return;
    this.highlight.style.transform = `translate(${rect.x}px, ${rect.y}px)`;
    this.highlight.style.width = `${rect.width}px`;
    this.highlight.style.height = `${rect.height}px`;
  }

  showMarkers(markers: { title: string; point: BrowserAnnotationPoint; onClick(): void }[]): void {
    const buttons = markers.map(({ title, point, onClick }, index) => {
      const button = create('button', { type: 'button', className: 'marker', title }, [String(index + 1)]);
      button.addEventListener('click', onClick);
      placeMarker(button, point);
      return button;
    });
    this.markers.replaceChildren(...buttons);
  }

  showPendingMarker(point: BrowserAnnotationPoint | undefined): void {
    this.pendingMarker.hidden = !point;
    if (point) placeMarker(this.pendingMarker, point);
  }

  set markersHidden(hidden: boolean) {
    this.markers.hidden = hidden;
  }
}

function placeMarker(marker: HTMLElement, { x, y }: BrowserAnnotationPoint): void {
  const [left, top] = [x - MARKER_SIZE / 2, y - MARKER_SIZE / 2];
  marker.hidden = left < -MARKER_SIZE || top < -MARKER_SIZE || left > innerWidth || top > innerHeight;
  marker.style.transform = `translate(${left}px, ${top}px)`;
}

function findTopmostDialog(): Element | undefined {
  const dialogs = [...document.querySelectorAll('dialog:modal')];
  if (dialogs.length < 2) return dialogs[0];
  // The lower ones are dead, so nothing of them is found at their place.
  const isAlive = (dialog: Element) => {
    const { x, y, width, height } = dialog.getBoundingClientRect();
    return dialog.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  return dialogs.find(isAlive) ?? dialogs.at(-1);
}
