/*
 * Turns Markdown nodes into React elements by way of an HTML tree. The handlers decide what raw
 * HTML and formulas become in that tree, addresses are then rewritten in place, and only after
 * that is the tree rendered, so components receive addresses that have already passed the
 * transform.
 */
import type { Element, Nodes, Root } from 'hast';
import { type Components, toJsxRuntime } from 'hast-util-to-jsx-runtime';
import type { Html, RootContent } from 'mdast';
import type { InlineMath, Math as MathBlock } from 'mdast-util-math';
import { type Handlers, toHast } from 'mdast-util-to-hast';
import type { ReactElement } from 'react';
import { Fragment, jsx, jsxs } from 'react/jsx-runtime';
import { safeUrlTransform } from '../links/addresses';

/** Not an element of HTML: the table of elements draws it. */
export const FORMULA = 'math-formula';

const HANDLERS: Handlers = {
  /** Shown as it was written, never run. */
  html: (_state, { value }: Html) => ({
    type: 'element',
    tagName: 'span',
    properties: { className: ['whitespace-pre-wrap'] },
    children: [{ type: 'text', value }],
  }),
  math: (_state, { value }: MathBlock) => formula(value, true),
  inlineMath: (_state, { value, position }: InlineMath) => {
    // The node does not tell how many dollars stood around it, so they are counted as the source
    // span less the value. `$$$a$$$` spans 7 and 7 - 1 = 6, a formula of its own; `$$a$$` gives 4
    // and stays within the line.
    const { start, end } = position!;
    const fences = end.offset! - start.offset! - value.length;
    return formula(value, fences >= 6);
  },
};

const formula = (source: string, isBlock: boolean): Element => ({
  type: 'element',
  tagName: FORMULA,
  properties: { source, isBlock },
  children: [],
});

export function toElements(children: RootContent[], components: Partial<Components>): ReactElement {
  const tree = toHast({ type: 'root', children }, { handlers: HANDLERS, footnoteLabel: ' ' });
  transformAddresses(tree);
  return toJsxRuntime(tree as Root, { Fragment, jsx, jsxs, components, passNode: true, ignoreInvalidStyle: true });
}

function transformAddresses(node: Nodes): void {
  if (node.type === 'element') {
    for (const name of ['href', 'src']) {
      const address = node.properties[name];
      // An empty result becomes undefined, which leaves the attribute out. An empty address would
      // point to the page itself.
      if (typeof address === 'string') node.properties[name] = safeUrlTransform(address) || undefined;
    }
  }
  if ('children' in node) for (const child of node.children) transformAddresses(child);
}

/** What an element says, without its markup. */
export function plainTextOf(node: Nodes | undefined): string {
  if (!node) return '';
  if ('children' in node) return node.children.map(plainTextOf).join('');
  return node.type === 'text' ? node.value : '';
}
