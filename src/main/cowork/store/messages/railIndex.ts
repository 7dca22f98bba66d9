import { previewRailTurn, RAIL_PREVIEW_SOURCE_CHARS } from '@shared/cowork/railPreview';
import type { CoworkMessageRailItem } from '@shared/cowork/records';
import type { StoreContext } from '../context';
import { DISPLAY_ORDER } from './messages';

interface RailRow {
  id: string;
  type: 'user' | 'assistant';
  sequence: number | null;
  created_at: number;
  /** Null for what is no turn: tools, notices and the agent's thoughts. Their texts are never read. */
  head: string | null;
  content_length: number;
}

// The word is looked for first: hardly any metadata holds it, and parsing them all takes longer than the rest.
const IS_THINKING = `type = 'assistant' AND instr(metadata, '"isThinking"') AND json_valid(metadata)
  AND metadata -> '$.isThinking' = 'true'`;

/** The turns of a session for quick navigation, each with its place among all messages. */
export function getSessionMessageRailIndex(store: StoreContext, sessionId: string): CoworkMessageRailItem[] {
  const rows = store.getAll<RailRow>(
    `SELECT id, type, sequence, created_at,
       CASE
         WHEN type NOT IN ('user', 'assistant') THEN NULL
         WHEN ${IS_THINKING} THEN NULL
         ELSE substr(content, 1, ${RAIL_PREVIEW_SOURCE_CHARS})
       END AS head,
       CASE WHEN type IN ('user', 'assistant') THEN length(content) END AS content_length
     FROM cowork_messages WHERE session_id = ? ORDER BY ${DISPLAY_ORDER}`,
    [sessionId],
  );
  return rows
    .map((row, messageOffset) => ({ row, messageOffset }))
    .filter(({ row }) => isTurn(row))
    .map(({ row, messageOffset }, index) => ({
      messageId: row.id,
      type: row.type,
      sequence: row.sequence,
      messageOffset,
      timestamp: row.created_at,
      preview: previewRailTurn(row.type, row.head!, index + 1),
      contentLen: row.content_length,
    }));
}

// Nobody writes more blanks in a row than a preview is made from.
function isTurn({ head, content_length }: RailRow): boolean {
  return head !== null && (content_length > RAIL_PREVIEW_SOURCE_CHARS || /\S/.test(head));
}
