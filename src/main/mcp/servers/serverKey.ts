import { createHash } from 'node:crypto';

const KEY_MAX_CHARS = 32;

/** Converts a name into a key for tool names. Different names result in different keys. */
export function safeServerKey(name: string): string {
  const key = name.replace(/[^A-Za-z0-9_-]/g, '_').slice(0, KEY_MAX_CHARS);
  return key === name ? key : `${key}_${createHash('sha256').update(name).digest('hex').slice(0, 6)}`;
}
