import { BrowserAnnotationLimit } from '@shared/cowork/browserAnnotations';

/** Leads into the open shadow tree of the element before it. */
const INTO_SHADOW = ' >>> ';
const USUAL_STEPS = 6;

/** Returns a selector that names this element alone, or an empty text if that would take too long a one. */
export function selectorFor(element: Element): string {
  const root = element.getRootNode();
  const own = selectorWithin(element, root as Document | ShadowRoot);
  const outer = root instanceof ShadowRoot ? selectorFor(root.host) : '';
  if (!own || (root instanceof ShadowRoot && !outer)) return '';
  const selector = outer ? outer + INTO_SHADOW + own : own;
  return selector.length <= BrowserAnnotationLimit.MaxSelectorLength ? selector : '';
}

function selectorWithin(element: Element, root: Document | ShadowRoot): string {
  if (element.id) {
    const byId = `#${CSS.escape(element.id)}`;
    if (root.querySelector(byId) === element) return byId;
  }
  let steps = [stepTo(element)];
  let node = element.parentElement;
  const climb = () => {
    if (!node || node === document.documentElement) return false;
    steps = [stepTo(node), ...steps];
    node = node.parentElement;
    return true;
  };
  while (steps.length < USUAL_STEPS && climb());
  const find = () => [...root.querySelectorAll(steps.join(' > '))];

  // Looks at the ancestors of what was found, because searching a large page at every step takes long.
  let rivals = find().filter(other => other !== element);
  let heads = rivals.map(rival => ancestor(rival, steps.length));
  while (rivals.length && climb()) {
    const step = steps[0]!;
    const matches = heads.map(head => !!head?.matches(step));
    rivals = rivals.filter((_, index) => matches[index]);
    heads = heads.filter((_, index) => matches[index]).map(head => head!.parentElement);
  }
  const selector = steps.join(' > ');
  if (!rivals.length) return selector;
  // Only within a shadow tree: there, no element stands for the beginning.
  return `:host > ${selector}`;
}

function ancestor(element: Element, height: number): Element | null {
  let node: Element | null = element;
  for (let step = 0; step < height && node; step++) node = node.parentElement;
  return node;
}

function stepTo(element: Element): string {
  const tag = CSS.escape(element.localName);
  const siblings = [...(element.parentNode?.children ?? [])].filter(({ localName }) => localName === element.localName);
  return siblings.length > 1 ? `${tag}:nth-of-type(${siblings.indexOf(element) + 1})` : tag;
}

export function resolveElement(selector: string | undefined): HTMLElement | undefined {
  let root: Document | ShadowRoot | null | undefined = document;
  let element: Element | null | undefined;
  try {
    for (const part of selector?.split(INTO_SHADOW) ?? []) {
      element = part ? root?.querySelector(part) : undefined;
      root = element?.shadowRoot;
    }
  } catch {
    return undefined; // the selector is malformed
  }
  return element instanceof HTMLElement ? element : undefined;
}
