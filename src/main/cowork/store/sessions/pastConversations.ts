/*
 * Finds earlier conversations by words or by time and describes each with a question, an answer
 * and a link. The search reads matching messages from newest to oldest and groups them by session,
 * while the list of recent chats reads the sessions directly. Both then fill a missing question or
 * answer with the latest message of that type. Time limits and counts go through the same helpers.
 */
import type { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkPastConversation } from '@shared/cowork/records';
import { collapseWhitespace } from '@shared/cowork/text';
import { CHAT_SERVICE_BASE_URL } from '@shared/serviceAddresses';
import type { StoreContext } from '../context';
import { getLatestMessageByType, toSnippet } from '../messages/messages';

const MAX_TERMS = 8;
/**
 * Several hits can belong to one conversation, so more rows are read than results wanted: up to
 * 200 for 5 results.
 */
const MESSAGES_PER_RESULT = 40;

/** Dates as text. Invalid ones are ignored. */
interface TimeBounds {
  before?: string;
  after?: string;
}

interface SessionHead {
  session_id: string;
  title: string | null;
  updated_at: number | null;
}

/** Searches the messages of earlier conversations. */
export function conversationSearch(
  store: StoreContext,
  { query, maxResults = 5, ...bounds }: { query: string; maxResults?: number } & TimeBounds,
): CoworkPastConversation[] {
  // Without terms the condition in brackets would be empty and the statement invalid.
  const terms = extractConversationSearchTerms(query);
  if (terms.length === 0) return [];
  const count = clampCount(maxResults, 10);
  const time = timeConditions('m.created_at', bounds);
  // One matching term is enough. The terms are already in lower case, so only the content has to
  // be converted. The values have to be bound in the order of the text: terms, times, limit.
  const rows = store.getAll<SessionHead & { type: CoworkMessageType; content: string }>(
    `SELECT m.session_id, m.type, m.content, s.title, s.updated_at
     FROM cowork_messages m JOIN cowork_sessions s ON s.id = m.session_id
     WHERE m.type IN ('user', 'assistant') AND (${terms.map(() => 'LOWER(m.content) LIKE ?').join(' OR ')}) ${time.sql}
     ORDER BY m.created_at DESC, m.rowid DESC LIMIT ?`,
    [...terms.map(term => `%${term}%`), ...time.values, count * MESSAGES_PER_RESULT],
  );

  const found = new Map<string, CoworkPastConversation>();
  for (const row of rows) {
    // Rows arrive newest first and ||= keeps a text once it is set, so each side shows the newest
    // hit.
    const conversation = found.get(row.session_id) ?? toConversation(row);
    found.set(row.session_id, conversation);
    if (row.type === 'user') conversation.human ||= toSnippet(row.content);
    else conversation.assistant ||= toSnippet(row.content);
    // Stops early only when there are enough conversations and each has both sides. If one matched
    // only in its question, reading goes on, as an older row may still bring a matching answer.
    if (found.size >= count && [...found.values()].every(({ human, assistant }) => human && assistant)) break;
  }
  // More conversations than wanted may have been found, so they are sorted by the last activity of
  // the session before cutting. Filling in missing texts comes last, so that it costs queries only
  // for returned results.
  return [...found.values()]
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, count)
    .map(conversation => withLatestMessages(store, conversation));
}

/** Returns the most or least recently active conversations. */
export function recentChats(
  store: StoreContext,
  { n = 3, sortOrder, ...bounds }: { n?: number; sortOrder?: 'asc' | 'desc' } & TimeBounds = {},
): CoworkPastConversation[] {
  // The conditions start with AND, so the statement below needs "WHERE 1" in front of them, even
  // if there are none.
  const time = timeConditions('updated_at', bounds);
  return store
    .getAll<SessionHead>(
      `SELECT id AS session_id, title, updated_at FROM cowork_sessions WHERE 1 ${time.sql}
       ORDER BY updated_at ${sortOrder === 'asc' ? 'ASC' : 'DESC'} LIMIT ?`,
      [...time.values, clampCount(n, 20)],
    )
    .map(row => withLatestMessages(store, toConversation(row)));
}

/**
 * Returns the whole query and then its words, without duplicates and at most eight in all.
 * "Docker, k8s" gives "docker, k8s", "docker" and "k8s". Single Latin letters and digits are
 * dropped, because they would match almost any message.
 */
export function extractConversationSearchTerms(query: string): string[] {
  const whole = collapseWhitespace(query).toLowerCase();
  const pieces = whole.split(/[\s,，、|/\\;；]+/).map(piece => piece.replace(/^['"`]+|['"`]+$/g, '').trim());
  const terms = [whole, ...pieces].filter(term => term && !/^[a-z0-9]$/.test(term));
  return [...new Set(terms)].slice(0, MAX_TERMS);
}

/**
 * Question and answer start out empty, which the callers treat as not found yet.
 */
function toConversation({ session_id, title, updated_at }: SessionHead): CoworkPastConversation {
  return {
    sessionId: session_id,
    title: title || 'Untitled',
    updatedAt: Number(updated_at ?? 0),
    url: `${CHAT_SERVICE_BASE_URL}/chat/${session_id}`,
    human: '',
    assistant: '',
  };
}

function withLatestMessages(store: StoreContext, conversation: CoworkPastConversation): CoworkPastConversation {
  const { sessionId, human, assistant } = conversation;
  return {
    ...conversation,
    human: human || getLatestMessageByType(store, sessionId, 'user'),
    assistant: assistant || getLatestMessageByType(store, sessionId, 'assistant'),
  };
}

/**
 * The column becomes part of the SQL text, so it has to be a fixed name. Both limits are
 * exclusive, and one that doesn't parse to a finite time adds neither a condition nor a value,
 * which keeps placeholders and values in step.
 */
function timeConditions(column: string, { before, after }: TimeBounds): { sql: string; values: number[] } {
  const bounds = [
    { sql: `AND ${column} < ?`, time: Date.parse(before ?? '') },
    { sql: `AND ${column} > ?`, time: Date.parse(after ?? '') },
  ].filter(({ time }) => Number.isFinite(time));
  return { sql: bounds.map(({ sql }) => sql).join(' '), values: bounds.map(({ time }) => time) };
}

/**
 * Rounds down and keeps the count between 1 and the highest value. With a highest value of 10, 0
 * becomes 1, 2.7 becomes 2 and 50 becomes 10.
 */
function clampCount(value: number, highest: number): number {
  return Math.min(highest, Math.max(1, Math.floor(value)));
}
