/*
 * Compares a stored conversation with the history that the runtime reports and works out the list
 * of entries that should replace it, writing nothing itself. Both sides are first brought to one
 * shape: system messages and blank entries other than tool calls drop out, and user text loses its
 * wrapping. The reported history then sets the order, while stored user entries take the places of
 * reported ones. The two lists are compared at the end to tell whether a replacement is needed.
 */
import { isDeepStrictEqual } from 'node:util';
import { shouldSuppressHeartbeatText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { normalizeSubagentVisibleUserText, parseSubagentGatewayHistoryMessages } from './historyParser';

export type ChildHistoryEntry = Omit<CoworkMessage, 'id'>;

export interface ChildHistorySyncPlan {
  /** Whether the stored conversation has to be replaced. */
  changed: boolean;
  cursor: number;
  entriesToStore: ChildHistoryEntry[];
  localEntries: ChildHistoryEntry[];
}

/** Plans how to copy the runtime's history to the session of a helper. The user's messages stay as stored. */
export function buildSubagentChildHistorySyncPlan(stored: CoworkMessage[], history: unknown[]): ChildHistorySyncPlan {
  const localEntries = stored
    .filter(({ type }) => type !== 'system')
    .map(toLocalEntry)
    .filter(({ type, content }) => type === 'tool_use' || content.trim());
  // The raw messages are checked because toLocalEntry has already unwrapped the local entries, so
  // comparing those could not show that wrapped text is still stored.
  const unwrapped = stored.some(
    message => message.type === 'user' && normalizeSubagentVisibleUserText(message.content) !== message.content,
  );

  const localUsers = localEntries.filter(({ type }) => type === 'user');
  const entriesToStore = parseSubagentGatewayHistoryMessages(history).flatMap(message => {
    if (message.type !== 'user') return toEntry(message);
    // Pairs by position, not by text: the first reported user message is replaced by the first
    // stored one.
    const local = localUsers.shift();
    return local ? [local] : toUserEntry(message);
  });
  // With A and B stored and one user message reported, A takes its place and B lands here at the
  // end.
  entriesToStore.push(...localUsers);

  const cursor = entriesToStore.length;
  // Timestamps are not compared, so differing times alone cause no replacement.
  const inSync = !unwrapped && isDeepStrictEqual(localEntries.map(comparable), entriesToStore.map(comparable));
  // An empty plan never counts as a change, so an empty history cannot wipe what is stored.
  return { changed: cursor > 0 && !inSync, cursor, entriesToStore, localEntries };
}

function toLocalEntry({ type, content, timestamp, metadata }: CoworkMessage): ChildHistoryEntry {
  const text = type === 'user' ? normalizeSubagentVisibleUserText(content) : content;
  return { type, content: text, timestamp, ...(metadata && { metadata: { ...metadata } }) };
}

function toUserEntry({ content, timestamp }: CoworkMessage): ChildHistoryEntry[] {
  const text = normalizeSubagentVisibleUserText(content).trim();
  return text && !shouldSuppressHeartbeatText('user', text) ? [{ type: 'user', content: text, timestamp }] : [];
}

/** System messages are synced separately. */
function toEntry({ id: _, ...message }: CoworkMessage): ChildHistoryEntry[] {
  const isCall = message.type === 'tool_use';
  if (message.type === 'system' || (!isCall && !message.content.trim())) return [];
  if (message.type === 'assistant') return [{ ...message, metadata: { isStreaming: false, isFinal: true } }];
  return [message];
}

/** Removes undefined fields, as storing it in the database does. */
const comparable = ({ type, content, metadata }: ChildHistoryEntry) => [
  type,
  content,
  JSON.parse(JSON.stringify(metadata ?? null)),
];
