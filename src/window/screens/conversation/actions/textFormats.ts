/*
 * Turns a conversation into text for export, as Markdown to read or as JSON, and makes a file name
 * for it. The merge yields one message list from the stored and the loaded one, in the shape that
 * both builders take. The Markdown builder maps each message to lines through linesOf and joins
 * them once at the end; the JSON builder maps the same messages to plain records. Nothing here
 * touches the disk or keeps state, so the functions can be called in any order.
 */
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import type { i18nService } from '@window/services/i18n';

export type CoworkTextExportFormat = 'md' | 'json';

const TOOL_RESULT_MAX_CHARS = 2_000;
const FENCE = '```';

/** The window's copy of a message may be newer than the stored one. */
export function mergeCoworkTextExportMessages(stored: CoworkMessage[], loaded: CoworkMessage[]): CoworkMessage[] {
  const known = new Set(stored.map(({ id }) => id));
  const newer = new Map(loaded.map(message => [message.id, message]));
  // Stored order wins, and loaded messages with an unknown id follow in their own order. Stored
  // [1, 2] with loaded [2', 3] gives [1, 2', 3].
  return [...stored.map(message => newer.get(message.id) ?? message), ...loaded.filter(({ id }) => !known.has(id))];
}

export function buildCoworkSessionMarkdown(
  { title, createdAt }: Pick<CoworkSession, 'title' | 'createdAt'>,
  messages: CoworkMessage[],
  t: typeof i18nService.t,
): string {
  const created = `> ${t('coworkExportCreatedAt')}: ${new Date(createdAt).toLocaleString()}`;
  return [`# ${title}`, '', created, '', '---', '', ...messages.flatMap(message => linesOf(message, t))].join('\n');
}

function linesOf({ type, content, metadata = {} }: CoworkMessage, t: typeof i18nService.t): string[] {
  const { toolName, toolInput, selectedTextSnippets = [] } = metadata;
  switch (type) {
    case 'user':
      // Each snippet line gets its own quote mark, because a blank line without one would end the
      // quote. The empty entry after a snippet keeps two snippets from running together.
      return [
        '## \u{1f9d1} User',
        '',
        ...(selectedTextSnippets.length > 0 ? [`### ${t('coworkSelectedTextExportHeading')}`, ''] : []),
        ...selectedTextSnippets.flatMap(({ text }) => [...text.split(/\r?\n/).map(line => `> ${line}`), '']),
        content,
        '',
      ];
    case 'assistant':
      return ['## \u{1f916} Assistant', '', content, ''];
    case 'tool_use':
      // Without a name the whole call is left out, its input included.
      if (!toolName) return [];
      return [
        `### \u{1f527} Tool: ${toolName}`,
        '',
        ...(toolInput ? [`${FENCE}json`, JSON.stringify(toolInput, null, 2), FENCE, ''] : []),
      ];
    case 'tool_result':
      return ['#### Tool Result', '', FENCE, shorten(content), FENCE, ''];
    // Other types, such as system messages, are missing from the Markdown, while the JSON export
    // keeps them.
    default:
      return [];
  }
}

/**
 * Counts UTF-16 units: 2000 pass unchanged, and of 2001 the last is replaced by the note. The JSON
 * export does not shorten.
 */
const shorten = (text: string) =>
  text.length > TOOL_RESULT_MAX_CHARS ? `${text.slice(0, TOOL_RESULT_MAX_CHARS)}\n... (truncated)` : text;

/**
 * Throws a RangeError if the time is not a valid date.
 */
const isoOf = (time: number) => new Date(time).toISOString();

export function buildCoworkSessionJSON(
  { title, createdAt, updatedAt, status }: Pick<CoworkSession, 'title' | 'createdAt' | 'updatedAt' | 'status'>,
  messages: CoworkMessage[],
): string {
  // Spreading undefined or 0 adds no key, so an absent tool name or an empty snippet list leaves
  // no trace in the record. Metadata other than these three keys is not exported.
  const record = {
    title,
    createdAt: isoOf(createdAt),
    updatedAt: isoOf(updatedAt),
    status,
    messages: messages.map(({ type, content, timestamp, metadata = {} }) => ({
      type,
      content,
      timestamp: isoOf(timestamp),
      ...(metadata.toolName && { toolName: metadata.toolName }),
      ...(metadata.toolInput && { toolInput: metadata.toolInput }),
      ...(metadata.selectedTextSnippets?.length && { selectedTextSnippets: metadata.selectedTextSnippets }),
    })),
  };
  return JSON.stringify(record, null, 2);
}

/** File systems allow 255 bytes for a name. */
const MAX_TITLE_BYTES = 160;

/** Names the file after the task and the day. */
export function buildExportFileName(title: string, extension: string, now = new Date()): string {
  // A title that is empty after cleaning becomes "session". The day is the UTC day, which can
  // differ from the local one around midnight.
  const name = sanitizeExportFileName(title);
  return `${name || 'session'}-${now.toISOString().slice(0, 10)}.${extension}`;
}

/** Removes what no file name may hold on some system. */
export function sanitizeExportFileName(name: string): string {
  // Forbidden characters become a space rather than nothing, so words stay apart: "a: b" turns
  // into "a  b" and then "a b".
  const clean = name.replace(/[\u0000-\u001f\u007f<>:"/\\|?*]+/g, ' ').replace(/\s+/g, ' ');
  // Dots and spaces are stripped after the cut, since the cut itself can leave one at the end. The
  // result can be empty.
  return cutToBytes(clean.trim(), MAX_TITLE_BYTES).replace(/^[. ]+|[. ]+$/g, '');
}

function cutToBytes(text: string, most: number): string {
  let bytes = 0;
  let cut = '';
  // Iterates by code point, so a surrogate pair is never split. Of 41 emoji with 4 bytes each, 40
  // fit into 160 bytes.
  for (const character of text) {
    bytes += new TextEncoder().encode(character).length;
    if (bytes > most) break;
    cut += character;
  }
  return cut;
}
