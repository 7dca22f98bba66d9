/*
 * Pairs tool calls with their results in the messages after the last user message. One pass
 * gathers calls from assistant blocks and results from tool messages, each in a map by call id.
 * Calls with a result become entries under the call's name and arguments. Results left without a
 * wanted call are kept if their own name is wanted, or if their text shows that a helper was
 * started. The entries come back in the order of the history.
 */
import { parseAgentIdFromSubagentSessionKey } from '@shared/cowork/sessionKeys';
import { hasText, trimmedText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import { extractGatewayMessageText } from './gatewayHistory';

type Fields = Record<string, unknown>;

/** A tool call with its result, as the runtime's history has them. */
export interface BackfillableHistoryToolEntry {
  toolCallId: string;
  /** In lower case. */
  toolName: string;
  /** The tool's name as the history writes it. */
  name: string;
  /**
   * Empty if the call has no readable arguments, or if only the result was found and tells nothing
   * about them.
   */
  args: Fields;
  resultText: string;
  /**
   * Milliseconds since 1970 if the history has the time as text; a number is taken over as it is.
   */
  resultTimestamp?: number;
  resultIsError: boolean;
  /** Its place in the history. */
  order: number;
}

interface Call extends Pick<BackfillableHistoryToolEntry, 'toolCallId' | 'toolName' | 'name' | 'args' | 'order'> {}
/**
 * A result doesn't know the arguments, and its names are empty if the message doesn't give one.
 */
interface Result extends Omit<BackfillableHistoryToolEntry, 'args'> {}

/** Calls that matter beyond what they show, since they start helpers and talk to them. */
const BACKFILLABLE_HISTORY_TOOL_NAMES = new Set([
  'agents_list',
  'sessions_read',
  'sessions_resume',
  'sessions_spawn',
  'sessions_yield',
]);

const CALL_TYPES = ['toolCall', 'tool_use', 'tool_call'];
/**
 * In lower case, because the role is lowered before the comparison: "toolResult" matches
 * "toolresult".
 */
const RESULT_ROLES = ['tool', 'toolresult', 'tool_result'];
/**
 * The order counts: the first field with text wins, so `id` goes before `toolCallId` when a record
 * has both.
 */
export const ID_FIELDS = ['id', 'toolCallId', 'tool_call_id', 'toolUseId', 'tool_use_id'];
export const NAME_FIELDS = ['name', 'toolName', 'tool_name'];
const TIME_FIELDS = ['timestamp', 'createdAt', 'created_at'];
/**
 * One truthy field is enough, so an `error` that holds a message marks a failure just as a flag
 * does.
 */
const ERROR_FIELDS = ['isError', 'is_error', 'error'];

const firstText = (record: Fields, names: string[]) => names.map(name => trimmedText(record[name])).find(Boolean) ?? '';

export const getHistoryToolCallId = (record: Fields) => firstText(record, ID_FIELDS);
export const getHistoryToolName = (record: Fields) => firstText(record, NAME_FIELDS);
export const isHistoryToolResultRole = (role: unknown) => RESULT_ROLES.includes(trimmedText(role).toLowerCase());

/** Finds the calls of the current turn that have a result. `isWanted` chooses them by the lower-case tool name. */
export function collectBackfillableHistoryToolEntries(
  history: unknown[],
  isWanted = (toolName: string) => BACKFILLABLE_HISTORY_TOOL_NAMES.has(toolName),
): BackfillableHistoryToolEntry[] {
  // Without a user message findLastIndex gives -1, so the start is 0 and the whole history counts
  // as the current turn.
  const start = history.findLastIndex(message => isRecord(message) && message.role === 'user') + 1;
  const calls = new Map<string, Call>();
  const results = new Map<string, Result>();
  for (const [index, message] of history.entries()) {
    if (index < start || !isRecord(message)) continue;
    // Steps of 1_000 leave room between two messages for the places of the blocks inside the
    // first.
    for (const call of callsIn(message, index * 1_000)) {
      // The first call with an id stays; a later one with the same id is ignored.
      if (isWanted(call.toolName) && !calls.has(call.toolCallId)) calls.set(call.toolCallId, call);
    }
    const result = readResult(message, index * 1_000);
    if (result && !results.has(result.toolCallId)) results.set(result.toolCallId, result);
  }
  // The call is spread over the result, so its names win. A call at 1_002 with its result at 2_000
  // gets the order 1_002.
  const paired = [...calls.values()].flatMap(call => {
    const result = results.get(call.toolCallId);
    return result ? [{ ...result, ...call, order: Math.min(call.order, result.order) }] : [];
  });
  // Calls that aren't wanted never entered `calls`, so their results arrive here too. The result
  // of an "exec" call is dropped unless its text names a helper's session.
  const unpaired = [...results.values()]
    .filter(({ toolCallId }) => !calls.has(toolCallId))
    .flatMap(result => {
      if (isWanted(result.toolName)) return [{ ...result, args: {} }];
      const args = inferSpawnArguments(result.resultText);
      return args ? [{ ...result, toolName: 'sessions_spawn', name: 'sessions_spawn', args }] : [];
    });
  return [...paired, ...unpaired].sort((a, b) => a.order - b.order);
}

function callsIn({ role, content }: Fields, order: number): Call[] {
  if (trimmedText(role) !== 'assistant' || !Array.isArray(content)) return [];
  return content.flatMap((block, index) => {
    // Becomes false or an empty text for a block that is no call or has no id. Such a block is
    // skipped, since nothing could be paired with it.
    const toolCallId = isRecord(block) && CALL_TYPES.includes(trimmedText(block.type)) && getHistoryToolCallId(block);
    if (!toolCallId) return [];
    const name = getHistoryToolName(block);
    // The index is that of the block among all blocks, not among the calls. The third block of
    // message 2 gets 2_003.
    return [{ toolCallId, toolName: name.toLowerCase(), name, args: readArguments(block), order: order + index + 1 }];
  });
}

function readArguments({ arguments: given, args, input }: Fields): Fields {
  // Text is parsed as JSON first. A value that is no record, such as the list in "[1]", is passed
  // over for the next field, and `{}` is the last resort.
  return [given, args, input].map(value => (hasText(value) ? parseJson(value) : value)).find(isRecord) ?? {};
}

function readResult(message: Fields, order: number): Result | undefined {
  const toolCallId = isHistoryToolResultRole(message.role) && getHistoryToolCallId(message);
  // A result without text is left out, so its call counts as one that has no result yet.
  const resultText = toolCallId && extractGatewayMessageText(message);
  if (!hasText(resultText) || !toolCallId) return undefined;
  // Compared with undefined because a time of 0 is valid.
  const resultTimestamp = TIME_FIELDS.map(name => readTime(message[name])).find(time => time !== undefined);
  return {
    toolCallId,
    toolName: getHistoryToolName(message).toLowerCase(),
    name: getHistoryToolName(message),
    resultText,
    ...(resultTimestamp !== undefined && { resultTimestamp }),
    resultIsError: ERROR_FIELDS.some(name => Boolean(message[name])),
    order,
  };
}

function readTime(value: unknown): number | undefined {
  // Date.parse gives NaN for text that is no date, and the check for finite numbers turns that
  // into undefined.
  const time = hasText(value) ? Date.parse(value) : value;
  return typeof time === 'number' && Number.isFinite(time) ? time : undefined;
}

/** A result that names a helper's session can only come from the call that has started the helper. */
function inferSpawnArguments(resultText: string): Fields | undefined {
  // The key "agent:writer:subagent:1" with the task name " Draft " gives `{ agentId: 'writer',
  // taskName: 'Draft' }`. If neither can be read, the empty record still marks the result as a
  // helper's start; only undefined rejects it.
  const result = parseJson(resultText);
  if (!isRecord(result) || !hasText(result.childSessionKey)) return undefined;
  const agentId = parseAgentIdFromSubagentSessionKey(result.childSessionKey.trim());
  const taskName = trimmedText(result.taskName);
  return { ...(agentId && { agentId }), ...(taskName && { taskName }) };
}
