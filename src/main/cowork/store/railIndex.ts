/*
 * Builds the entries for jumping between the turns of a session with a single query. The inner
 * select numbers all messages in display order; the outer one then keeps only user and assistant
 * messages that have a text and aren't thoughts. Each row becomes an entry with a short preview,
 * made from the beginning of its text, and its position among all messages.
 */
import { APP_NAME } from '@main/app/constants';
import { COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH } from '@shared/cowork/constants';
import { getCoworkRailPreview } from '@shared/cowork/railPreview';
import type { CoworkMessageRailItem } from '@shared/cowork/records';
import type { StoreContext } from './context';
import { DISPLAY_ORDER } from './messages';

/**
 * Only this much of each text is loaded for the preview. The full length comes from
 * length(content) in the query.
 */
const PREVIEW_SOURCE_CHARS = 2_000;

// Text with anything else in it than white space.
const NOT_BLANK = '*[^ \t\n\r\v\f\u00a0\u2028\u2029\u3000\ufeff]*';

interface RailRow {
  id: string;
  type: 'user' | 'assistant';
  sequence: number | null;
  created_at: number;
  message_offset: number;
  head: string;
  content_length: number;
}

/** The turns of a session for quick navigation: what user and agent said, without thoughts. */
export function getSessionMessageRailIndex(store: StoreContext, sessionId: string): CoworkMessageRailItem[] {
  // Positions have to be assigned before filtering, so that they count the skipped messages too:
  // user, tool result, assistant gives 0 and 2. IS NOT 'true' also accepts NULL, which keeps
  // answers with missing or invalid metadata.
  const rows = store.getAll<RailRow>(
    `SELECT id, type, sequence, created_at, message_offset,
       substr(content, 1, ${PREVIEW_SOURCE_CHARS}) AS head, length(content) AS content_length
     FROM (
       SELECT *, ROW_NUMBER() OVER (ORDER BY ${DISPLAY_ORDER}) - 1 AS message_offset
       FROM cowork_messages WHERE session_id = ?
     )
     WHERE type IN ('user', 'assistant') AND content GLOB ?
       AND (type = 'user' OR CASE WHEN json_valid(metadata) THEN metadata -> '$.isThinking' END IS NOT 'true')
     ORDER BY message_offset`,
    [sessionId, NOT_BLANK],
  );
  // The index counts the entries of both types, so a user message that is the third entry is
  // labelled "Turn 3".
  return rows.map((row, index) => ({
    messageId: row.id,
    type: row.type,
    sequence: row.sequence,
    messageOffset: row.message_offset,
    timestamp: row.created_at,
    preview: getCoworkRailPreview(
      row.head,
      row.type === 'user' ? `Turn ${index + 1}` : APP_NAME,
      COWORK_RAIL_TOOLTIP_PREVIEW_MAX_LENGTH,
    ),
    contentLen: row.content_length,
  }));
}
