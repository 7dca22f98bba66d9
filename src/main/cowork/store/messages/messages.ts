/*
 * Reads and writes the rows of cowork_messages and turns them into message records. Writers choose
 * a sequence number, insert the row and, for a user message, also set the session's updated_at in
 * the same transaction. Readers share one display order made of sequence, creation time and rowid;
 * those that want the latest messages read it backwards with a limit and then reverse the rows.
 * Whole rows pass through toMessages, which turns null content into an empty text and parses the
 * metadata, so damaged metadata doesn't cost the message.
 */
import { randomUUID } from 'node:crypto';
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { collapseWhitespace, truncateText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import type { StoreContext } from '../context';

const SNIPPET_MAX_CHARS = 280;

/**
 * A row as it is stored. created_at holds milliseconds as from Date.now(), which is why it exceeds
 * any sequence when both are compared in DISPLAY_KEY.
 */
export interface MessageRow {
  id: string;
  session_id: string;
  type: CoworkMessageType;
  content: string | null;
  metadata: string | null;
  created_at: number;
  sequence: number | null;
}

export type NewMessage = Pick<CoworkMessage, 'type' | 'content' | 'metadata'>;

/**
 * Sorts messages for display. Statements have to contain this exact text to use the index. A time is larger than any
 * sequence, so messages without a sequence come last.
 */
export const DISPLAY_KEY = 'COALESCE(sequence, created_at)';
/**
 * Time and rowid settle ties. Two messages without a sequence from the same millisecond come in
 * the order of their rowids.
 */
export const DISPLAY_ORDER = `${DISPLAY_KEY}, created_at, rowid`;
/**
 * Has to be the exact reverse of DISPLAY_ORDER, key by key. Otherwise the readers that take the
 * last rows and reverse them would show another order than a full read.
 */
const NEWEST_FIRST = `${DISPLAY_KEY} DESC, created_at DESC, rowid DESC`;

/**
 * Also matches thoughts, which are assistant messages with a flag in their metadata.
 */
const CONVERSATION = "type IN ('user', 'assistant')";

export function addMessage(
  store: StoreContext,
  sessionId: string,
  message: NewMessage,
  timestamp = Date.now(),
): CoworkMessage {
  // Chosen here rather than by the database, so that the returned record can carry the id of the
  // row without reading it back.
  const id = randomUUID();
  // The next sequence is looked up when add runs, not here. For a user message that happens inside
  // the transaction, together with the insert that uses the number.
  const add = () => insertMessage(store, sessionId, id, message, timestamp, nextSequence(store, sessionId));
  // A message of the user moves the session to the top of the list. Answers don't.
  if (message.type !== CoworkMessageType.User) add();
  else {
    // One transaction for both writes, so that a stored user message and the new time of its
    // session belong together.
    store.inTransaction(() => {
      add();
      touchSession(store, sessionId, timestamp);
    });
  }
  return toStoredMessage(id, message, timestamp);
}

/** Inserts a message before an existing one, for example thoughts before their answer. */
export function insertMessageBeforeId(
  store: StoreContext,
  sessionId: string,
  beforeMessageId: string,
  message: NewMessage,
): CoworkMessage {
  // The session is part of the lookup, so the id of a message in another session counts as not
  // found.
  const target = store.getOne<{ sequence: number | null }>(
    'SELECT sequence FROM cowork_messages WHERE id = ? AND session_id = ?',
    [beforeMessageId, sessionId],
  );
  // Without a message to go before, the new one is added at the end.
  if (!target) return addMessage(store, sessionId, message);

  const id = randomUUID();
  const now = Date.now();
  store.inTransaction(() => {
    // Makes room by moving the target and all numbered messages after it up by one. With sequences
    // 1, 2, 3 and a target at 2, they become 1, 3, 4 and the new message gets 2. This has to run
    // before the insert, or the new row would be moved as well. Rows without a sequence are left
    // alone, since they are placed by their time.
    store.run(
      `UPDATE cowork_messages SET sequence = sequence + 1
       WHERE session_id = ? AND ${DISPLAY_KEY} >= ? AND sequence IS NOT NULL`,
      [sessionId, target.sequence],
    );
    insertMessage(store, sessionId, id, message, now, target.sequence);
    // The same rule as in addMessage: only a message of the user changes the time of the session.
    if (message.type === CoworkMessageType.User) touchSession(store, sessionId, now);
  });
  return toStoredMessage(id, message, now);
}

/** Updates the given fields. Metadata is replaced as a whole; null removes it. */
export function updateMessage(
  store: StoreContext,
  sessionId: string,
  messageId: string,
  { content, metadata }: { content?: string; metadata?: CoworkMessageMetadata | null },
): void {
  // Spread at the end of each parameter list, so the order has to match "id = ? AND session_id =
  // ?".
  const place = [messageId, sessionId];
  // Undefined means unchanged, so null metadata and an empty content both count as given and are
  // written. If both fields are missing, no statement runs.
  if (content !== undefined && metadata !== undefined) {
    store.run('UPDATE cowork_messages SET content = ?, metadata = ? WHERE id = ? AND session_id = ?', [
      content,
      serializeMetadata(metadata),
      ...place,
    ]);
  } else if (content !== undefined) {
    store.run('UPDATE cowork_messages SET content = ? WHERE id = ? AND session_id = ?', [content, ...place]);
  } else if (metadata !== undefined) {
    store.run('UPDATE cowork_messages SET metadata = ? WHERE id = ? AND session_id = ?', [
      serializeMetadata(metadata),
      ...place,
    ]);
  }
}

/** Returns whether the message existed. */
export function deleteMessage(store: StoreContext, sessionId: string, messageId: string): boolean {
  // The remaining messages aren't renumbered. Deleting 2 from 1, 2, 3 leaves 1 and 3, and the next
  // message gets 4. After deleting the last one, its number is given out again.
  return store.run('DELETE FROM cowork_messages WHERE id = ? AND session_id = ?', [messageId, sessionId]) > 0;
}

/** Reads a single message. */
export function getMessage(store: StoreContext, sessionId: string, messageId: string): CoworkMessage | null {
  const row = store.getOne<MessageRow>('SELECT * FROM cowork_messages WHERE id = ? AND session_id = ?', [
    messageId,
    sessionId,
  ]);
  return row ? toMessages([row])[0]! : null;
}

export function getSessionMessages(store: StoreContext, sessionId: string): CoworkMessage[] {
  return toMessages(
    store.getAll(`SELECT * FROM cowork_messages WHERE session_id = ? ORDER BY ${DISPLAY_ORDER}`, [sessionId]),
  );
}

/** Returns a message and all that come after it. */
export function getSessionMessagesFrom(store: StoreContext, sessionId: string, firstId: string): CoworkMessage[] {
  // Compares display keys, so the first message itself is included. If firstId doesn't exist, the
  // subquery yields NULL, the comparison holds for no row and the result is empty.
  return toMessages(
    store.getAll(
      `SELECT * FROM cowork_messages
       WHERE session_id = ? AND ${DISPLAY_KEY} >= (SELECT ${DISPLAY_KEY} FROM cowork_messages WHERE id = ?)
       ORDER BY ${DISPLAY_ORDER}`,
      [sessionId, firstId],
    ),
  );
}

/**
 * The offset counts all messages of the session in display order, including tools and thoughts.
 * The messageOffset of the rail index counts the same way, so it can be used to find the page of a
 * turn.
 */
export function getPagedSessionMessages(
  store: StoreContext,
  sessionId: string,
  limit: number,
  offset: number,
): CoworkMessage[] {
  return toMessages(
    store.getAll(`SELECT * FROM cowork_messages WHERE session_id = ? ORDER BY ${DISPLAY_ORDER} LIMIT ? OFFSET ?`, [
      sessionId,
      limit,
      offset,
    ]),
  );
}

/** Returns the latest messages, oldest first. Reads from the end, because skipping all earlier ones would be slow. */
export function getLatestSessionMessages(store: StoreContext, sessionId: string, limit: number): CoworkMessage[] {
  // With five messages and a limit of 2, the query yields the fifth and the fourth, and reversing
  // puts the fourth first.
  return toMessages(
    store
      .getAll<MessageRow>(`SELECT * FROM cowork_messages WHERE session_id = ? ORDER BY ${NEWEST_FIRST} LIMIT ?`, [
        sessionId,
        limit,
      ])
      .reverse(),
  );
}

export function countSessionMessages(store: StoreContext, sessionId: string): number {
  // COUNT(*) without grouping always yields one row, with 0 for a session without messages, so the
  // result can't be missing.
  return store.getOne<{ count: number }>('SELECT COUNT(*) AS count FROM cowork_messages WHERE session_id = ?', [
    sessionId,
  ])!.count;
}

export function getRecentConversationMessages(store: StoreContext, sessionId: string, limit: number): CoworkMessage[] {
  // SQLite takes a negative LIMIT as no limit, so without this check -1 would load the whole
  // conversation. Fractions are rounded down below: 2.9 reads two messages and 0.5 none.
  if (!Number.isFinite(limit) || limit <= 0) return [];
  return toMessages(
    store
      .getAll<MessageRow>(
        `SELECT * FROM cowork_messages WHERE session_id = ? AND ${CONVERSATION} ORDER BY ${NEWEST_FIRST} LIMIT ?`,
        [sessionId, Math.floor(limit)],
      )
      .reverse(),
  );
}

/** The latest messages of a type that have a text, thoughts excepted, whatever stands between them. Oldest first. */
export function getLatestTexts(
  store: StoreContext,
  sessionId: string,
  types: CoworkMessageType[],
  limit: number,
): CoworkMessage[] {
  // Thoughts are found by a plain text search, which relies on JSON.stringify writing no blanks
  // between key and value. COALESCE is needed because NULL NOT LIKE is NULL, which would drop the
  // messages without metadata. The placeholders are generated, one for each type, so the types
  // have to be bound between the session and the limit.
  return toMessages(
    store
      .getAll<MessageRow>(
        `SELECT * FROM cowork_messages
         WHERE session_id = ? AND type IN (${types.map(() => '?').join(', ')}) AND TRIM(content) <> ''
           AND COALESCE(metadata, '') NOT LIKE '%"isThinking":true%'
         ORDER BY ${NEWEST_FIRST} LIMIT ?`,
        [sessionId, ...types, limit],
      )
      .reverse(),
  );
}

/**
 * Characters read from a tool result; other messages may have ten times as many. SQLite cuts the
 * text, so the rest never becomes a JavaScript string.
 */
const SEARCHED_RESULT_CHARS = 2_000;
const SEARCHED_TEXT_CHARS = 20_000;

/**
 * The beginnings of the latest messages, oldest first, for a search before each prompt. Results can have 50 KB each, and
 * whole pages of them would hold up the main process.
 */
export function getLatestBeginnings(store: StoreContext, sessionId: string, limit: number): CoworkMessage[] {
  // Doesn't go through toMessages, because of the metadata only the tool name is wanted, and
  // SQLite extracts it. The json_valid check keeps json_extract from failing the whole query on
  // damaged metadata; such messages come back without metadata.
  return store
    .getAll<Omit<MessageRow, 'metadata'> & { toolName: string | null }>(
      `SELECT id, type, created_at,
         substr(content, 1, CASE type WHEN 'tool_result' THEN ${SEARCHED_RESULT_CHARS} ELSE ${SEARCHED_TEXT_CHARS} END)
           AS content,
         CASE WHEN json_valid(metadata) THEN json_extract(metadata, '$.toolName') END AS toolName
       FROM cowork_messages WHERE session_id = ? ORDER BY ${NEWEST_FIRST} LIMIT ?`,
      [sessionId, limit],
    )
    .reverse()
    .map(({ id, type, content, created_at: timestamp, toolName }) => ({
      id,
      type,
      content: content ?? '',
      timestamp,
      ...(toolName && { metadata: { toolName } }),
    }));
}

export function getAllConversationMessages(store: StoreContext, sessionId: string): CoworkMessage[] {
  return toMessages(
    store.getAll(`SELECT * FROM cowork_messages WHERE session_id = ? AND ${CONVERSATION} ORDER BY ${DISPLAY_ORDER}`, [
      sessionId,
    ]),
  );
}

/** Returns the beginning of the latest message of this type as one line, or an empty text. */
export function getLatestMessageByType(store: StoreContext, sessionId: string, type: CoworkMessageType): string {
  // Latest goes by creation time here, not by display order.
  const row = store.getOne<{ content: string | null }>(
    'SELECT content FROM cowork_messages WHERE session_id = ? AND type = ? ORDER BY created_at DESC, rowid DESC LIMIT 1',
    [sessionId, type],
  );
  return toSnippet(row?.content ?? '');
}

/**
 * White space is collapsed before cutting, so that line breaks and indentation don't use up the
 * limit. A text of 300 letters becomes 279 letters and an ellipsis.
 */
export function toSnippet(content: string): string {
  return truncateText(collapseWhitespace(content), SNIPPET_MAX_CHARS);
}

// Going backwards, the first message with a sequence has the highest one.
export function nextSequence(store: StoreContext, sessionId: string): number {
  // Rows without a sequence have to be left out, because their time would put them first. A
  // session without numbered messages starts at 1; after a highest sequence of 7 comes 8.
  const last = store.getOne<{ sequence: number }>(
    `SELECT sequence FROM cowork_messages WHERE session_id = ? AND sequence IS NOT NULL
     ORDER BY ${NEWEST_FIRST} LIMIT 1`,
    [sessionId],
  );
  return (last?.sequence ?? 0) + 1;
}

/**
 * Writes exactly what it is given. Choosing a free sequence, opening a transaction and updating
 * the time of the session are up to the caller.
 */
export function insertMessage(
  store: StoreContext,
  sessionId: string,
  id: string,
  { type, content, metadata }: NewMessage,
  createdAt: number,
  sequence: number | null,
): void {
  store.run(
    `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [id, sessionId, type, content, serializeMetadata(metadata), createdAt, sequence],
  );
}

function touchSession(store: StoreContext, sessionId: string, time: number): void {
  store.run('UPDATE cowork_sessions SET updated_at = ? WHERE id = ?', [time, sessionId]);
}

/**
 * Missing metadata is stored as SQL NULL, not as the text "null", and is read back as undefined.
 * An empty object is kept as "{}".
 */
function serializeMetadata(metadata: CoworkMessageMetadata | null | undefined): string | null {
  return metadata ? JSON.stringify(metadata) : null;
}

function toStoredMessage(id: string, { type, content, metadata }: NewMessage, timestamp: number): CoworkMessage {
  return { id, type, content, timestamp, metadata };
}

function toMessages(rows: MessageRow[]): CoworkMessage[] {
  return rows.map(row => ({
    id: row.id,
    type: row.type,
    content: row.content ?? '',
    timestamp: row.created_at,
    metadata: parseMetadata(row),
  }));
}

/**
 * Metadata that isn't a record is logged and dropped, so one damaged row doesn't keep the rest of
 * the session from loading.
 */
function parseMetadata({ id, session_id, metadata }: MessageRow): CoworkMessageMetadata | undefined {
  if (!metadata) return undefined;
  const record = parseJson(metadata);
  if (isRecord(record)) return record;
  console.warn(`[CoworkStore] corrupt metadata detected for message ${id} of session ${session_id}, ignoring it.`);
  return undefined;
}
