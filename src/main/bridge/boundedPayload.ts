import { truncateText as truncateIpcString } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

export { truncateIpcString };

export const IPC_STRING_MAX_CHARS = 200_000;
export const IPC_MESSAGE_CONTENT_MAX_CHARS = 200_000;
const IPC_MAX_DEPTH = 12;
const IPC_MAX_ITEMS = 1_000;
const IPC_MAX_KEYS = 1_000;

/** A copy of any value that can be serialised and stays small enough to be sent to every window. */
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

// Plain loops: every event on its way to the windows passes here, and lists of entries would double its time.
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
    // Set like the others, it would become the copy's prototype.
    if (name !== '__proto__') copy[name] = sanitizeIpcPayload(record[name], depth + 1, visited);
  }
  if (names.length > kept) copy.__truncated_keys__ = names.length - kept;
  return copy;
}

/** The copy of a cowork message that windows receive. The stored message is never changed. */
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

/** The tool's input may be anything; id and name must arrive whole, or nobody could answer. */
export function sanitizePermissionRequestForIpc<Request extends { toolInput: unknown }>(request: Request): Request {
  return { ...request, toolInput: sanitizeIpcPayload(request.toolInput) };
}

/** Pictures are bounded when they are made; a cut one would be none. */
function sanitizeMetadata(metadata: Record<string, unknown>) {
  const { imageAttachments, imageAttachmentPreviews, ...rest } = metadata;
  return {
    ...(sanitizeIpcPayload(rest) as object),
    ...(hasItems(imageAttachments) && { imageAttachments }),
    ...(hasItems(imageAttachmentPreviews) && { imageAttachmentPreviews }),
  };
}

const hasItems = (value: unknown) => Array.isArray(value) && value.length > 0;
