/*
 * Turns raw history records of varying shape into one flat list of typed messages. Each record is
 * read according to its role into pieces of text, tool calls and results; the pieces then get ids
 * and timestamps that keep their order. A last pass over the whole list puts a call before a
 * result that has none. Reading the pieces is separate from dating them, so tool messages can also
 * be had from a single record. User text is unwrapped by a function of its own, which the parser
 * does not call.
 */
import { randomUUID } from 'node:crypto';
import { shouldSuppressHeartbeatText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import { CURRENT_USER_REQUEST_MARKER } from '@shared/runtime';
import { extractGatewayMessageText, parseHistoryTimestamp } from '../history/gatewayHistory';
import { ID_FIELDS, NAME_FIELDS } from '../history/toolEntries';

type Fields = Record<string, unknown>;
/**
 * A piece of a message before the parser has given it an id and a time.
 */
type Said = Omit<CoworkMessage, 'id' | 'timestamp'>;

const CALL_TYPES = ['tool_use', 'tool_call', 'toolCall', 'function_call'];
const CALL_FIELDS = ['content', 'toolCalls', 'tool_calls', 'toolCall', 'tool_call', 'function_call'];
/**
 * Written in lower case because the role is lowered before the comparison: "toolResult" matches
 * "toolresult". The call types above are compared as they stand.
 */
const RESULT_ROLES = ['tool_result', 'toolresult', 'tool', 'function'];
const UNNAMED_TOOL = 'tool';

interface ParserOptions {
  makeId?: () => string;
  /** Used for the first message if the history contains no times. */
  startTime?: number;
}

/** Converts a helper's history into messages. Runtimes and providers use various formats. */
export function parseSubagentGatewayHistoryMessages(
  history: unknown[],
  { makeId = randomUUID, startTime = Date.now() - 1_000 * history.length }: ParserOptions = {},
): CoworkMessage[] {
  const messages: CoworkMessage[] = [];
  // The time for the next message without one. It only moves forward, and by default starts one
  // second per record before now.
  let clock = startTime;
  for (const raw of history) {
    if (!isRecord(raw)) continue;
    const time = parseHistoryTimestamp(raw);
    for (const [index, said] of readMessage(raw).entries()) {
      // Parts of one message are a millisecond apart, so sorting by time keeps their order. A
      // message at 5000 with three parts gives 5000, 5001 and 5002, and a following one without a
      // time gets 5003.
      const timestamp = time === undefined ? clock : time + index;
      clock = Math.max(clock, timestamp + 1);
      messages.push({ id: makeId(), timestamp, ...said });
    }
  }
  // Runs last, because whether a call is missing depends on all messages before the result.
  return synthesizeMissingToolUses(messages, makeId);
}

function readMessage(raw: Fields): Said[] {
  const role = hasText(raw.role) ? raw.role.trim().toLowerCase() : '';
  const blocks = Array.isArray(raw.content) ? raw.content.filter(isRecord) : undefined;
  // Text goes before the calls, wherever it stood in the content.
  if (role === 'assistant') return [...plain('assistant', raw), ...collectToolCallBlocks(raw).map(toolUse)];
  // Results answer earlier calls, so they precede what the user says in the same message.
  if (role === 'user') return [...(blocks ?? []).flatMap(resultBlock), ...plain('user', withoutResults(raw))];
  if (role === 'system') return plain('system', raw);
  if (RESULT_ROLES.includes(role)) return resultMessage(raw);
  // A record with an unknown role is dropped whole; one without a role is read block by block in
  // its given order.
  return role ? [] : (blocks ?? []).flatMap(looseBlock);
}

/** Returns only the calls of tools and their results. */
export const readToolMessages = (raw: unknown): Said[] =>
  isRecord(raw) ? readMessage(raw).filter(({ type }) => type === 'tool_use' || type === 'tool_result') : [];

function plain(type: 'assistant' | 'user' | 'system', raw: Fields): Said[] {
  const content = extractGatewayMessageText(raw).trim();
  return content && !shouldSuppressHeartbeatText(type, content) ? [{ type, content }] : [];
}

const isResultBlock = (block: unknown): block is Fields => isRecord(block) && block.type === 'tool_result';

/** Results are in separate messages. */
const withoutResults = (raw: Fields): Fields =>
  Array.isArray(raw.content) ? { ...raw, content: raw.content.filter(block => !isResultBlock(block)) } : raw;

function resultBlock(block: Fields): Said[] {
  if (!isResultBlock(block)) return [];
  // Text given as a string keeps its whitespace, other content is trimmed. An empty result yields
  // no message.
  const content = typeof block.content === 'string' ? block.content : extractGatewayMessageText(block).trim();
  if (!content) return [];
  // Spreading false adds nothing, so the flag exists only if is_error is exactly true.
  const failed = block.is_error === true && { isError: true };
  return [{ type: 'tool_result', content, metadata: { toolResult: content, toolUseId: callId(block), ...failed } }];
}

function resultMessage(raw: Fields): Said[] {
  const content = extractGatewayMessageText(raw).trim();
  if (!content) return [];
  const toolName = toolNameOf(raw);
  // An empty name is spread the same way and leaves no toolName field.
  const name = toolName && { toolName };
  return [{ type: 'tool_result', content, metadata: { ...name, toolResult: content, toolUseId: callId(raw) } }];
}

function looseBlock(block: Fields): Said[] {
  if (isToolCallBlock(block)) return [toolUse(block)];
  return block.type === 'text' && hasText(block.text) ? [{ type: 'assistant', content: block.text.trim() }] : [];
}

/**
 * The content is empty because the call lives in its metadata. Code that drops blank messages has
 * to exempt this type.
 */
const toolUse = (block: Fields): Said => ({
  type: 'tool_use',
  content: '',
  metadata: {
    toolName: toolNameOf(block) || UNNAMED_TOOL,
    toolInput: resolveToolInput(block),
    toolUseId: callId(block),
  },
});

/**
 * The order of the fields is their priority.
 */
const firstText = (record: Fields, fields: string[]) =>
  fields
    .map(field => record[field])
    .find(hasText)
    ?.trim();

/**
 * Null rather than undefined, so that a missing id survives conversion to JSON.
 */
const callId = (record: Fields) => firstText(record, ID_FIELDS) ?? null;

const toolNameOf = (record: Fields): string =>
  firstText(record, NAME_FIELDS) ?? (isRecord(record.function) ? (firstText(record.function, ['name']) ?? '') : '');

/**
 * A known type is enough even without a name or an id. Without such a type both are required, as
 * in { id: "a", function: { name: "exec" } }.
 */
function isToolCallBlock(block: Fields): boolean {
  const type = typeof block.type === 'string' ? block.type.trim() : '';
  return CALL_TYPES.includes(type) || (toolNameOf(block) !== '' && callId(block) !== null);
}

/**
 * Prefers an input that is already a record, then looks into "function", and parses text last. For
 * { function: { arguments: '{"command":"ls"}' } } the inner call parses the text and returns {
 * command: "ls" }. If nothing fits, the input is empty.
 */
function resolveToolInput(block: Fields): Fields {
  const given = [block.input, block.args, block.arguments].find(isRecord);
  if (given) return given;
  const inner = isRecord(block.function) ? resolveToolInput(block.function) : {};
  // An empty inner result does not end the search, since the outer fields may still hold text.
  if (Object.keys(inner).length > 0) return inner;
  const texts = [block.arguments, block.input].filter(value => typeof value === 'string');
  return texts.map(parseJson).find(isRecord) ?? {};
}

/** A message can contain the same call in several places. */
function collectToolCallBlocks(message: Fields): Fields[] {
  const found = new Map<string, Fields>();
  const look = (value: unknown): void => {
    // Arrays are searched at any depth, but records are not searched for further calls within
    // them.
    if (Array.isArray(value)) for (const item of value) look(item);
    if (!isRecord(value) || !isToolCallBlock(value)) return;
    // Calls with an id are merged by it. Without one the key contains the number found so far, as
    // in "read:0" and "read:1", so equal calls stay apart.
    const key = callId(value) ?? `${toolNameOf(value)}:${found.size}`;
    // The first copy wins, and "content" is looked at first.
    if (!found.has(key)) found.set(key, value);
  };
  for (const field of CALL_FIELDS) look(message[field]);
  return [...found.values()];
}

/** Adds a call for results whose call is missing in the history, because they could not be shown otherwise. */
function synthesizeMissingToolUses(messages: CoworkMessage[], makeId: () => string): CoworkMessage[] {
  const known = new Set<unknown>();
  return messages.flatMap(message => {
    const { toolUseId, toolName } = message.metadata ?? {};
    // Without an id a result cannot be tied to a call, so it passes unchanged.
    if (!hasText(toolUseId)) return [message];
    const missing = message.type === 'tool_result' && !known.has(toolUseId);
    // Results mark their id too, so a second result with the same id does not get another call. A
    // call that comes after its result is too late to count.
    known.add(toolUseId);
    if (!missing) return [message];
    const command = toolName?.toLowerCase() === 'exec' ? inferExecCommandFromToolResult(message.content) : undefined;
    // Has the same timestamp as the result, so its place before it in the list is what keeps the
    // order.
    const call: CoworkMessage = {
      id: makeId(),
      type: 'tool_use',
      content: '',
      timestamp: message.timestamp,
      metadata: {
        toolName: toolName || UNNAMED_TOOL,
        toolInput: command ? { command } : {},
        toolUseId,
        inferredFromResult: true,
      },
    };
    return [call, message];
  });
}

/** A shell that prints its commands marks these lines with a plus sign. */
function inferExecCommandFromToolResult(result: string): string | undefined {
  // " +  npm test" gives "npm test"; a line without a leading plus gives undefined.
  const traced = result.split(/\r?\n/).map(line => /^\s*\+\s*(.*?)\s*$/.exec(line)?.[1]);
  // Skips lines made of tildes alone and takes the first command left.
  return traced.find(command => command && !/^~+$/.test(command));
}

const SUBAGENT_TASK_MARKER = '[Subagent Task]';
const TASK_END = /\r?\n\s*Begin\. Execute the assigned task to completion\.[\s\S]*$/;

/** Returns the user's text or the task without the sections that were added around it. */
export function normalizeSubagentVisibleUserText(text: string): string {
  // Uses the last occurrence, so earlier mentions of the marker are cut off with the rest. A
  // missing marker gives an empty text, which makes the next choice apply.
  const after = (marker: string) => (text.includes(marker) ? text.slice(text.lastIndexOf(marker) + marker.length) : '');
  // "Context", the request marker and " Why? " give "Why?". If neither marker has text after it,
  // the input is returned untrimmed.
  return after(CURRENT_USER_REQUEST_MARKER).trim() || after(SUBAGENT_TASK_MARKER).replace(TASK_END, '').trim() || text;
}
