import { errorText } from '@shared/errorText';
import { parseUrl } from '@shared/url';

const LOG_PREVIEW_MAX_CHARS = 400;
const MAX_LOG_ARRAY_ITEMS = 10;
const MAX_LOG_OBJECT_KEYS = 20;
const MAX_LOG_DEPTH = 32;

const REDACTED_VALUE = '[redacted]';
const CIRCULAR_VALUE = '[circular]';
const TRUNCATED_ITEMS_KEY = '__truncatedItems';
const TRUNCATED_KEYS_KEY = '__truncatedKeys';

const SENSITIVE_LOG_KEY_PATTERN =
  /api[-_]?key|token|secret|password|authorization|cookie|session|(?:user|device)[-_]?code/i;

/** Whether a field of this name usually contains a secret. */
export const isSecretName = (name: string) => SENSITIVE_LOG_KEY_PATTERN.test(name);

/** Returns a short JSON text without credentials. Never throws. */
export function serializeForLog(value: unknown, maxChars = LOG_PREVIEW_MAX_CHARS): string {
  try {
    return truncateForLog(JSON.stringify(sanitize(value, '', new Set(), 0)) ?? 'undefined', maxChars);
  } catch (error) {
    const message = errorText(error);
    return truncateForLog(`"[log-serialization-failed:${message}]"`, maxChars);
  }
}

export function truncateForLog(text: string, maxChars = LOG_PREVIEW_MAX_CHARS): string {
  return text.length <= maxChars ? text : `${text.slice(0, maxChars)}…`;
}

/** Removes query, fragment and credentials. */
export function sanitizeUrlForLog(text: string): string {
  const url = parseUrl(text);
  if (!url) return '[invalid-url]';
  const removed = (url.search ? '?[redacted]' : '') + (url.hash ? '#[redacted]' : '');
  url.search = '';
  url.hash = '';
  url.username = '';
  url.password = '';
  return url.href + removed;
}

/** The query of an address can contain a code. */
const withoutQuery = (text: string) => (/^https?:\/\/\S+[?#]/.test(text) ? sanitizeUrlForLog(text) : text);

function sanitize(value: unknown, key: string, seen: Set<object>, depth: number): unknown {
  if (typeof value === 'string') return isSecretName(key) ? REDACTED_VALUE : truncateForLog(withoutQuery(value));
  if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean') return value;
  if (typeof value !== 'object') return String(value);
  if (ArrayBuffer.isView(value)) return `[${value.byteLength} bytes]`;
  if (value instanceof Error || value instanceof Date) return sanitize(String(value), key, seen, depth);

  if (seen.has(value)) return CIRCULAR_VALUE;
  if (depth > MAX_LOG_DEPTH) throw new Error('nested too deeply');
  seen.add(value);
  if (Array.isArray(value)) {
    const items = value.slice(0, MAX_LOG_ARRAY_ITEMS).map(item => sanitize(item, key, seen, depth + 1));
    const omitted = value.length - items.length;
    return omitted > 0 ? [...items, `${TRUNCATED_ITEMS_KEY}:${omitted}`] : items;
  }
  const entries = Object.entries(value);
  const kept = entries
    .slice(0, MAX_LOG_OBJECT_KEYS)
    .map(([name, item]) => [name, sanitize(item, name, seen, depth + 1)]);
  if (entries.length > kept.length) kept.push([TRUNCATED_KEYS_KEY, entries.length - kept.length]);
  return Object.fromEntries(kept);
}
