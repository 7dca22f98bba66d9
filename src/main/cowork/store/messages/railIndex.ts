import { previewRailTurn, RAIL_PREVIEW_SOURCE_CHARS } from '@shared/cowork/railPreview';
import type { CoworkMessageRailItem } from '@shared/cowork/records';
import type { StoreContext } from '../context';
import { DISPLAY_ORDER } from './messages';

interface RailRow {
  id: string;
  type: 'user' | 'assistant';
  sequence: number | null;
  created_at: number;
  /** Null for tools, notices and thoughts, whose texts are not needed. */
  head: string | null;
  content_length: number;
}

// Search for the word first, because parsing all metadata would take longer than the whole rest.
const IS_THINKING = `type = 'assistant' AND instr(metadata, '"isThinking"') AND json_valid(metadata)
  AND metadata -> '$.isThinking' = 'true'`;

/** Returns the turns of a session with their positions. */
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

// A text that starts with so many blanks counts as empty.
function isTurn({ head, content_length }: RailRow): boolean {
  return head !== null && (content_length > RAIL_PREVIEW_SOURCE_CHARS || /\S/.test(head));
}
