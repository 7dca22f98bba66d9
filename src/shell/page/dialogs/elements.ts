type Child = Node | string | false | undefined;

/** Creates an element. Names starting with "@" are attributes, others are properties. */
export function element<K extends keyof HTMLElementTagNameMap>(
  name: K,
  settings: Record<string, unknown> = {},
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(name);
  for (const [key, value] of Object.entries(settings)) {
    if (key.startsWith('@')) made.setAttribute(key.slice(1), String(value));
    else (made as unknown as Record<string, unknown>)[key] = value;
  }
  made.append(...children.filter(child => child !== false && child !== undefined));
  return made;
}

export const fill = (text: string, name: string) => text.replace('{name}', () => name);
