import { truncateText as truncateIpcString } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

export { truncateIpcString };

export const IPC_STRING_MAX_CHARS = 200_000;
export const IPC_MESSAGE_CONTENT_MAX_CHARS = 200_000;
export const IPC_UPDATE_CONTENT_MAX_CHARS = 200_000;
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

  if (Array.isArray(value)) {
    const items = value.slice(0, IPC_MAX_ITEMS).map(item => sanitizeIpcPayload(item, depth + 1, visited));
    const dropped = value.length - items.length;
    return dropped > 0 ? [...items, `[truncated-items:${dropped}]`] : items;
  }
  if (visited.has(value)) return '[circular]';
  visited.add(value);
  const members = Object.entries(value);
  const kept = members.slice(0, IPC_MAX_KEYS).map(([key, item]) => [key, sanitizeIpcPayload(item, depth + 1, visited)]);
  if (members.length > kept.length) kept.push(['__truncated_keys__', members.length - kept.length]);
  return Object.fromEntries(kept);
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
