import { createHash } from 'node:crypto';
import { UNSAFE_OBJECT_KEYS } from '@shared/json';

const KEY_MAX_CHARS = 32;

/** Converts a name into a key for tool names. Different names result in different keys. */
export function safeServerKey(name: string): string {
  const key = name.replace(/[^A-Za-z0-9_-]/g, '_').slice(0, KEY_MAX_CHARS);
  return key === name && !UNSAFE_OBJECT_KEYS.includes(name)
    ? key
    : `${key}_${createHash('sha256').update(name).digest('hex').slice(0, 6)}`;
}
