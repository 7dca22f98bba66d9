import { isRecord, recordOf } from '@shared/json';
import { CURRENT_USER_REQUEST_MARKER, LOCAL_TIME_CONTEXT_MARKER, SYSTEM_INSTRUCTIONS_MARKER } from '@shared/runtime';
import { toArray, toText } from './convert/fields';

const MAX_LENGTH = 100;

const literal = (text: string) => text.replace(/[[\]]/g, '\\$&');
const [instructions, time, request] = [
  SYSTEM_INSTRUCTIONS_MARKER,
  LOCAL_TIME_CONTEXT_MARKER,
  CURRENT_USER_REQUEST_MARKER,
].map(literal);

const METADATA_PREFIX_RE = new RegExp(`^\\s*${instructions}[^]*?(?=${time}|${request}|$)`);
const TIME_CONTEXT_PREFIX_RE = new RegExp(`^\\s*(${time}[^]*?)?(${request}|$)`);

/** Returns the beginning of what the user wrote last, without the sections that the program adds. */
export function extractLastUserMessageText(body: unknown): string | null {
  const written = toArray(recordOf(body).messages)
    .filter(message => isRecord(message) && message.role === 'user')
    .map(message => firstTextOf(recordOf(message).content))
    .findLast(Boolean);
  const text = written?.replace(METADATA_PREFIX_RE, '').replace(TIME_CONTEXT_PREFIX_RE, '').trim();
  return text?.slice(0, MAX_LENGTH) || null;
}

function firstTextOf(content: unknown): string {
  if (typeof content === 'string') return content;
  const blocks = toArray(content).map(recordOf);
  return toText(blocks.find(({ type, text }) => type === 'text' && typeof text === 'string')?.text);
}
