import { createHash } from 'node:crypto';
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
  return { ...schema, type: 'object', properties: schema.properties ?? {} };
}
