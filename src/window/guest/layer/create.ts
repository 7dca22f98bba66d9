type Properties<Tag extends keyof HTMLElementTagNameMap> = Partial<Omit<HTMLElementTagNameMap[Tag], 'style'>>;

/** Makes elements one by one, because a page may forbid `innerHTML`. */
export function create<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Properties<Tag> = {},
  children: (Node | string)[] = [],
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  Object.assign(element, properties);
  element.append(...children);
  return element;
}

/** The paths are drawn with lines, on a square of 24 by 24. */
const ICONS = {
  settings: 'M4 7h9m7 0h-3M4 17h3m4 0h9M15 4.5v5M9 14.5v5',
  confirm: 'M12 19V5m-6 6 6-6 6 6',
  remove: 'M4 7h16M10 11v6m4-6v6M6 7l1 13h10l1-13M9 7V4h6v3',
};

export function createIconButton(icon: keyof typeof ICONS, label: string, className = ''): HTMLButtonElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.setAttribute('viewBox', '0 0 24 24');
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', ICONS[icon]);
  svg.append(path);
  return create('button', { type: 'button', className: `icon ${className}`, title: label, ariaLabel: label }, [svg]);
}
