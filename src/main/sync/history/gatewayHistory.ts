/*
 * Turns raw history messages into entries of one form and drops those with another role, with
 * nothing to show or with internal traffic. `extractGatewayHistoryEntry` settles the role first,
 * reads text and media, filters, and only then adds time, usage and model. Text and thoughts come
 * from the walkers in `messageChunks`, while the other readers try several spellings of a field
 * and give undefined if none is usable. No state is kept between messages.
 */
import {
  isInternalCompactionSystemText,
  shouldSuppressHeartbeatText,
  stripTrailingSilentReplyToken,
} from '@shared/cowork/internalTraffic';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { parseScheduledReminderPrompt, parseSimpleScheduledReminderText } from '@shared/scheduledTasks/reminderText';
import { type MessageShape, textChunks, thinkingChunks } from './messageChunks';

export interface GatewayMediaAttachment {
  localPath: string;
  mimeType?: string;
}

/** A message from the runtime's history. Optional fields are absent instead of empty. */
export interface GatewayHistoryEntry {
  role: 'user' | 'assistant' | 'system';
  /** Trimmed. Only empty if the user has sent media without text. */
  text: string;
  timestamp?: number;
  usage?: { input?: number; output?: number; cacheRead?: number; totalTokens?: number };
  model?: string;
  mediaAttachments?: GatewayMediaAttachment[];
}

const HISTORY_SHAPE: MessageShape = { texts: ['text'], containers: ['content', 'parts'] };
/**
 * In order of preference, since `readTexts` settles on one field and does not merge them.
 */
const MEDIA_PATH_FIELDS = ['MediaPaths', 'mediaPaths', 'MediaPath', 'mediaPath'];
const MEDIA_TYPE_FIELDS = ['MediaTypes', 'mediaTypes', 'MediaType', 'mediaType'];
const TIME_FIELDS = ['timestamp', 'createdAt', 'created_at', 'time'];

/**
 * Dropped messages leave no gap, so an index in the result is not an index in `messages`.
 */
export function extractGatewayHistoryEntries(messages: unknown[]): GatewayHistoryEntry[] {
  return messages.map(extractGatewayHistoryEntry).filter(entry => entry !== undefined);
}

export function extractGatewayHistoryEntry(message: unknown): GatewayHistoryEntry | undefined {
  if (!isRecord(message) || typeof message.role !== 'string') return undefined;
  const role = message.role.trim().toLowerCase();
  if (role !== 'user' && role !== 'assistant' && role !== 'system') return undefined;

  const visible = extractGatewayMessageText(message).trim();
  const mediaAttachments = readMediaAttachments(message);
  // Media without text is enough for a user's message, but not for the other roles.
  if (!visible && !(role === 'user' && mediaAttachments)) return undefined;
  const text = role === 'assistant' ? stripTrailingSilentReplyToken(visible) : visible;
  // Checked again because an answer can consist of the silent token alone and be empty once it is
  // removed.
  if (role === 'assistant' && !text) return undefined;
  if (shouldSuppressHeartbeatText(role, text)) return undefined;
  if (role === 'system' && isInternalCompactionSystemText(text)) return undefined;

  const timestamp = parseHistoryTimestamp(message);
  // Either `false` or an object. Spreading `false` adds nothing, which keeps the field absent
  // instead of undefined; usage, model and media below work the same way.
  const time = timestamp !== undefined && { timestamp };
  const reminder = role === 'user' ? buildScheduledReminderSystemMessage(text) : undefined;
  // The reminder came in under the user's role but is shown as a system entry, with its time and
  // without media.
  if (reminder) return { role: 'system', text: reminder, ...time };
  const usage = role === 'assistant' && readUsage(message.usage);
  return {
    role,
    text,
    ...time,
    ...(usage && { usage }),
    ...(role === 'assistant' && hasText(message.model) && { model: message.model }),
    ...(mediaAttachments && { mediaAttachments }),
  };
}

/** Returns the visible text without trimming it. Can be empty. */
export function extractGatewayMessageText(message: unknown): string {
  if (typeof message === 'string') return message;
  if (!isRecord(message)) return '';
  // A string in `content` wins even if it is empty; `text` is not looked at then.
  if (typeof message.content === 'string') return message.content;
  const chunks = textChunks(message.content, HISTORY_SHAPE);
  // `text` stands in only when `content` gave no chunks: `content: []` with `text: 'hi'` gives
  // "hi".
  if (chunks.length > 0) return chunks.join('\n');
  return typeof message.text === 'string' ? message.text : '';
}

export function extractGatewayMessageThinking(message: unknown): string {
  return isRecord(message) ? thinkingChunks(message, HISTORY_SHAPE).join('\n\n') : '';
}

/** Returns the text to show instead of the runtime's reminder prompt. */
export function buildScheduledReminderSystemMessage(text: string): string | undefined {
  return (parseScheduledReminderPrompt(text) ?? parseSimpleScheduledReminderText(text))?.reminderText;
}

/** Reads the time from one of several possible fields. */
export function parseHistoryTimestamp(message: Record<string, unknown>): number | undefined {
  // An unusable value does not end the search: with `timestamp: 0` and `createdAt:
  // '1700000000000'`, the second one is returned.
  return TIME_FIELDS.map(field => parseTime(message[field])).find(time => time !== undefined);
}

function parseTime(value: unknown): number | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  if (typeof value !== 'number' && !text) return undefined;
  const number = typeof value === 'number' ? value : Number(text);
  // Only for texts that are no number, because `Date.parse` would read a number as a year.
  const time = Number.isNaN(number) ? Date.parse(text) : number;
  // Refuses NaN from an unreadable date as well as zero and negative times. "-5" is a number, so
  // it does not reach `Date.parse` and fails here.
  return Number.isFinite(time) && time > 0 ? time : undefined;
}

function readUsage(value: unknown): GatewayHistoryEntry['usage'] {
  if (!isRecord(value)) return undefined;
  const fields = {
    input: firstNumber(value.input, value.inputTokens),
    output: firstNumber(value.output, value.outputTokens),
    cacheRead: firstNumber(value.cacheRead, value.cacheReadTokens),
    totalTokens: firstNumber(value.totalTokens),
  };
  // A count of 0 is kept. If no count is known the result is undefined, so `usage: {}` leaves no
  // field in the entry.
  const known = Object.entries(fields).filter(([, count]) => count !== undefined);
  return known.length > 0 ? Object.fromEntries(known) : undefined;
}

function firstNumber(...values: unknown[]): number | undefined {
  // Tests the type and not the truth of the value, so a 0 in the first spelling is not passed over
  // for the second.
  return values.find(value => typeof value === 'number');
}

function readMediaAttachments(message: Record<string, unknown>): GatewayMediaAttachment[] | undefined {
  const types = readTexts(message, MEDIA_TYPE_FIELDS);
  const seen = new Set<string>();
  const attachments: GatewayMediaAttachment[] = [];
  for (const [index, localPath] of readTexts(message, MEDIA_PATH_FIELDS).entries()) {
    // Only the key is normalized, while the path is stored in its own notation. `/A/b.png` and
    // `\a\B.PNG` share the key `/a/b.png`, and the first one stays.
    const key = localPath.replaceAll('\\', '/').toLowerCase();
    if (seen.has(key)) continue;
    seen.add(key);
    // A path without a type at its position takes the first type. Without any types, `mimeType`
    // stays absent.
    const mimeType = types[index] ?? types[0];
    attachments.push({ localPath, ...(mimeType && { mimeType }) });
  }
  return attachments.length > 0 ? attachments : undefined;
}

/** Returns the first field that contains a text or a list, even an empty one. */
function readTexts(message: Record<string, unknown>, fields: string[]): string[] {
  const value = fields.map(field => message[field]).find(candidate => hasText(candidate) || Array.isArray(candidate));
  // Brings a single text and a list to the same form. If no field matched, the undefined value is
  // filtered out and the result is empty.
  return [value]
    .flat()
    .filter(hasText)
    .map(text => text.trim());
}
