const PLACEHOLDER = /\$\{([A-Z0-9_]+)\}/g;

/**
 * Replaces the placeholders in all texts of a value. Replaced text is not searched again. Unknown names are added to
 * `missing` and stay as they are.
 */
export function fillPlaceholders<Value>(
  value: Value,
  variables: ReadonlyMap<string, string>,
  missing: Set<string> = new Set(),
): Value {
  const fill = (part: unknown): unknown => {
    if (typeof part === 'string') {
      return part.replace(PLACEHOLDER, (written, name) => {
        const known = variables.get(name);
        if (known === undefined) missing.add(name);
        return known ?? written;
      });
    }
    if (Array.isArray(part)) return part.map(fill);
    if (typeof part !== 'object' || part === null) return part;
    return Object.fromEntries(Object.entries(part).map(([key, member]) => [key, fill(member)]));
  };
  return fill(value) as Value;
}
