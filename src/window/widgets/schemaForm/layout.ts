/*
 * Turns a record's schema and hints into the order and grouping of form fields, and resolves the
 * dotted paths that this produces. A path such as 'group.a' leads through schemaAt to the
 * property's schema and through valueAt to its stored value. Missing or malformed steps give an
 * empty schema or undefined instead of throwing.
 */
import { isRecord } from '@shared/json';
import type { ConfigUiHint } from '@shared/plugins/records';

export type Schema = Record<string, unknown>;
export type Hints = Record<string, ConfigUiHint>;

export interface FormLayout {
  topLevelFields: string[];
  groups: { key: string; children: string[] }[];
}

const propertiesOf = (schema: unknown): Schema =>
  isRecord(schema) && isRecord(schema.properties) ? schema.properties : {};

/**
 * A finite number is needed here: Infinity minus Infinity is NaN, whereas two fields without an
 * order now give 0 and fall through to the next rule.
 */
const orderOf = (hints: Hints, path: string) => hints[path]?.order ?? Number.MAX_SAFE_INTEGER;

/** Lays a record's properties out as fields and one level of groups. */
export function collectFieldPaths(schema: Schema, hints: Hints): FormLayout {
  const layout: FormLayout = { topLevelFields: [], groups: [] };
  const properties = propertiesOf(schema);
  const names = Object.keys(properties).sort((a, b) => orderOf(hints, a) - orderOf(hints, b) || a.localeCompare(b));
  for (const name of names) {
    const property = properties[name];
    // The switch for the whole record stands elsewhere.
    if (name === 'enabled' || !isRecord(property)) continue;
    // An object without listed properties cannot be split up, so it becomes a single field.
    if (property.type !== 'object' || !isRecord(property.properties)) {
      layout.topLevelFields.push(name);
      continue;
    }
    const children = Object.keys(property.properties).map(child => `${name}.${child}`);
    if (children.length === 0) continue;
    // The sort is stable, so children without an order keep the schema's sequence, unlike
    // top-level fields, which go by name.
    layout.groups.push({ key: name, children: children.sort((a, b) => orderOf(hints, a) - orderOf(hints, b)) });
  }
  return layout;
}

/** Finds the schema of the property at a dotted path. */
export const schemaAt = (schema: Schema, path: string): Schema =>
  path.split('.').reduce<Schema>((found, name) => {
    const property = propertiesOf(found)[name];
    return isRecord(property) ? property : {};
  }, schema);

export const valueAt = (record: unknown, path: string): unknown =>
  path.split('.').reduce<unknown>((found, name) => (isRecord(found) ? found[name] : undefined), record);
