import { truncateText as truncateIpcString } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

export { truncateIpcString };

export const IPC_STRING_MAX_CHARS = 200_000;
export const IPC_MESSAGE_CONTENT_MAX_CHARS = 200_000;
const IPC_MAX_DEPTH = 12;
const IPC_MAX_ITEMS = 1_000;
const IPC_MAX_KEYS = 1_000;

/** Returns a copy that can be serialised and is small enough to be sent to every window. */
export function sanitizeIpcPayload(value: unknown, depth = 0, visited = new Set<object>()): unknown {
  if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean') return value;
  if (typeof value === 'string') return truncateIpcString(value, IPC_STRING_MAX_CHARS);
  if (typeof value === 'function') return '[function]';
  if (typeof value !== 'object') return String(value);
  if (depth >= IPC_MAX_DEPTH) return '[truncated-depth]';

  if (Array.isArray(value)) return sanitizeItems(value, depth, visited);
  if (visited.has(value)) return '[circular]';
  visited.add(value);
  return sanitizeMembers(value as Record<string, unknown>, depth, visited);
}

// Uses plain loops, because all events pass through here. `map` and `Object.entries` would take twice as long.
function sanitizeItems(items: unknown[], depth: number, visited: Set<object>): unknown[] {
  const kept = Math.min(items.length, IPC_MAX_ITEMS);
  const copy: unknown[] = [];
  for (let index = 0; index < kept; index++) copy.push(sanitizeIpcPayload(items[index], depth + 1, visited));
  if (items.length > kept) copy.push(`[truncated-items:${items.length - kept}]`);
  return copy;
}

function sanitizeMembers(record: Record<string, unknown>, depth: number, visited: Set<object>) {
  const names = Object.keys(record);
  const kept = Math.min(names.length, IPC_MAX_KEYS);
  const copy: Record<string, unknown> = {};
  for (let index = 0; index < kept; index++) {
    const name = names[index]!;
    // Assigning it would change the copy's prototype.
    if (name !== '__proto__') copy[name] = sanitizeIpcPayload(record[name], depth + 1, visited);
  }
  if (names.length > kept) copy.__truncated_keys__ = names.length - kept;
  return copy;
}

/** Returns a copy of the message for the windows. */
export function sanitizeCoworkMessageForIpc<Message>(message: Message): Message {
  if (!isRecord(message)) return message;
  const { metadata, ...rest } = message as Record<string, unknown>;
  const content = typeof rest.content === 'string' ? rest.content : '';
  return {
    ...rest,
    content: truncateIpcString(content, IPC_MESSAGE_CONTENT_MAX_CHARS),
    ...(isRecord(metadata) && { metadata: sanitizeMetadata(metadata) }),
  } as Message;
}

/** Only shortens the tool's input. Id and name have to stay complete, because the answer refers to them. */
export function sanitizePermissionRequestForIpc<Request extends { toolInput: unknown }>(request: Request): Request {
  return { ...request, toolInput: sanitizeIpcPayload(request.toolInput) };
}

/** Images are limited when they are created. Cutting one would make it unreadable. */
function sanitizeMetadata(metadata: Record<string, unknown>) {
  const { imageAttachments, imageAttachmentPreviews, ...rest } = metadata;
  return {
    ...(sanitizeIpcPayload(rest) as object),
    ...(hasItems(imageAttachments) && { imageAttachments }),
    ...(hasItems(imageAttachmentPreviews) && { imageAttachmentPreviews }),
  };
}

const hasItems = (value: unknown) => Array.isArray(value) && value.length > 0;
