import { createHash } from 'node:crypto';
import { MCP_TOOL_SEPARATOR } from '@shared/runtime';

const MAX_CHARS = 64;
const HASH_CHARS = 8;

/**
 * The name under which a model may call a server's tool: providers take few characters, not many of them, and some want
 * a letter first.
 */
export function toolName(serverKey: string, tool: string, taken: ReadonlySet<string>): string {
  const whole = `${serverKey}${MCP_TOOL_SEPARATOR}${tool}`;
  const name = whole.replace(/[^A-Za-z0-9_-]/g, '_').replace(/^(?![A-Za-z])/, 'mcp_');
  if (name.length <= MAX_CHARS && !taken.has(name)) return name;
  const hash = createHash('sha1').update(whole).digest('hex').slice(0, HASH_CHARS);
  return `${name.slice(0, MAX_CHARS - HASH_CHARS - 1)}_${hash}`;
}

/**
 * A tool's schema as every provider takes it: one that any of them refuses would end every run. At the top they want
 * plain properties, even where there are none; what else a server asks for there, it checks itself.
 */
export function toolSchema({ $schema, anyOf, oneOf, allOf, not, ...schema }: Record<string, unknown>) {
  return { ...schema, type: 'object', properties: schema.properties ?? {} };
}
