import { LAYER_ATTRIBUTE } from '../layer/styles';

/** Frames keep the pointer's events to themselves, and disabled controls swallow clicks. */
const SILENT = 'iframe, frame, object, embed, :disabled';
const LOOK_AGAIN_MS = 500;

type Tree = Document | ShadowRoot;

/** Finds the element that the user points at, of whatever kind it is. */
export class Hits {
  private readonly sheet = new CSSStyleSheet();
  private readonly trees = new Set<Tree>();
  private silent: Element[] = [];
  private lookedAt = Number.NEGATIVE_INFINITY;

  constructor() {
    // The backdrop of our layer would otherwise take the page's styles.
    this.sheet.replaceSync(`
      :is(${SILENT}) { pointer-events: none !important }
      [${LAYER_ATTRIBUTE}]::backdrop { display: none !important }`);
    this.enter(document);
  }

  release(): void {
    for (const tree of this.trees) {
      tree.adoptedStyleSheets = tree.adoptedStyleSheets.filter(sheet => sheet !== this.sheet);
    }
    this.trees.clear();
  }

  elementAt(event: MouseEvent): HTMLElement | undefined {
    const path = event.composedPath();
    for (const node of path) if (node instanceof ShadowRoot) this.enter(node);
    const target = path[0];
    if (!(target instanceof Element)) return undefined;
    return toHtmlElement(this.findSilent(target, event.clientX, event.clientY) ?? target);
  }

  private enter(tree: Tree): void {
    if (this.trees.has(tree)) return;
    this.trees.add(tree);
    tree.adoptedStyleSheets = [...tree.adoptedStyleSheets, this.sheet];
    this.lookedAt = Number.NEGATIVE_INFINITY;
  }

  /** The innermost one inside the target that lies under the pointer. */
  private findSilent(target: Element, x: number, y: number): Element | undefined {
    // Searching a large page at every move of the pointer would make it slow.
    if (performance.now() - this.lookedAt > LOOK_AGAIN_MS) {
      this.silent = [...this.trees].flatMap(tree => [...tree.querySelectorAll(SILENT)]);
      this.lookedAt = performance.now();
    }
    return this.silent.findLast(element => {
      if (!target.contains(element)) return false;
      const { left, top, right, bottom } = element.getBoundingClientRect();
      return x >= left && x < right && y >= top && y < bottom;
    });
  }
}

/** A drawing is annotated as the element that holds it. */
function toHtmlElement(element: Element): HTMLElement | undefined {
  let node: Node | null = element;
  while (node && !(node instanceof HTMLElement)) node = node instanceof ShadowRoot ? node.host : node.parentNode;
  return node ?? undefined;
}

/** Whether there is text at this place that the user can select. */
export function isSelectableTextAt(x: number, y: number): boolean {
  const position = document.caretPositionFromPoint?.(x, y);
  const node = position?.offsetNode;
  if (!(node instanceof Text) || !node.parentElement) return false;
  if (getComputedStyle(node.parentElement).userSelect === 'none') return false;
  const range = document.createRange();
  range.setStart(node, Math.max(0, position!.offset - 1));
  range.setEnd(node, Math.min(node.length, position!.offset + 1));
  return [...range.getClientRects()].some(
    ({ left, top, right, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
  );
}
