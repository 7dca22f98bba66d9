import { createHash } from 'node:crypto';
import { isRecord, recordOf } from '@shared/json';
import { MCP_TOOL_SEPARATOR } from '@shared/runtime';

const MAX_CHARS = 64;
const HASH_CHARS = 8;

/**
 * Returns the tool's name for the model. Providers only accept short names with few special characters, and some
 * require a letter first.
 */
export function toolName(serverKey: string, tool: string, taken: ReadonlySet<string>): string {
  const whole = `${serverKey}${MCP_TOOL_SEPARATOR}${tool}`;
  const name = whole.replace(/[^A-Za-z0-9_-]/g, '_').replace(/^(?![A-Za-z])/, 'mcp_');
  if (name.length <= MAX_CHARS && !taken.has(name)) return name;
  const hash = createHash('sha1').update(whole).digest('hex').slice(0, HASH_CHARS);
  return `${name.slice(0, MAX_CHARS - HASH_CHARS - 1)}_${hash}`;
}

/**
 * Simplifies a tool's schema so that every provider accepts it, because a single refused schema would end every run.
 * The top level can only have plain properties. The server still checks its other rules itself.
 */
export function toolSchema({ $schema, anyOf, oneOf, allOf, not, ...schema }: Record<string, unknown>) {
  const properties = recordOf(schema.properties);
  return withoutUnusedDefinitions({ ...schema, type: 'object', properties });
}

const DEFINITION_LISTS = ['$defs', 'definitions'] as const;

/** Some servers send the definitions of all their tools with each one. Models would have to read them every time. */
function withoutUnusedDefinitions(schema: Record<string, unknown>): Record<string, unknown> {
  const { $defs, definitions, ...rest } = schema;
  const lists: Record<string, unknown> = { $defs, definitions };
  const used = new Set<string>();
  const search = (value: unknown): void => {
    for (const [, list, encoded] of JSON.stringify(value ?? null).matchAll(/"#\/(\$defs|definitions)\/([^"/]+)/g)) {
      const name = decodePointer(encoded!);
      const found = lists[list!];
      if (used.has(`${list}/${name}`)) continue;
      used.add(`${list}/${name}`);
      if (isRecord(found)) search(found[name]);
    }
  };
  search(rest);
  const kept = DEFINITION_LISTS.flatMap(list => {
    const found = lists[list];
    const entries = Object.entries(recordOf(found)).filter(([name]) => used.has(`${list}/${name}`));
    return entries.length > 0 ? [[list, Object.fromEntries(entries)]] : [];
  });
  return { ...rest, ...Object.fromEntries(kept) };
}

const decodePointer = (part: string) => {
  const plain = part.replaceAll('~1', '/').replaceAll('~0', '~');
  try {
    return decodeURIComponent(plain);
  } catch {
    return plain;
  }
};
