import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import type { DisplayItem, ToolGroupItem } from './displayItems';
import { isContextCompactionMessage, isSilentAssistantMessage } from './messageKinds';

export type AssistantItem =
  | { type: 'assistant' | 'system' | 'tool_result'; message: CoworkMessage }
  | { type: 'tool_group'; group: ToolGroupItem };

/** A user message with everything that the agent did in response. */
export interface ConversationTurn {
  id: string;
  userMessage?: CoworkMessage;
  assistantItems: AssistantItem[];
}

export function buildConversationTurns(items: readonly DisplayItem[]): ConversationTurn[] {
  const turns: ConversationTurn[] = [];
  let current: ConversationTurn | undefined;
  let orphans = 0;
  const open = (id: string, userMessage?: CoworkMessage): ConversationTurn => {
    current = { id, userMessage, assistantItems: [] };
    turns.push(current);
    return current;
  };

  for (const item of items) {
    if (item.type === 'message' && item.message.type === CoworkMessageType.User) {
      open(item.message.id, item.message);
      continue;
    }
    const startsAfresh = item.type === 'message' && isContextCompactionMessage(item.message);
    if (startsAfresh && current?.assistantItems.length) current = undefined;
    const turn: ConversationTurn = current ?? open(`orphan-${orphans++}`);
    turn.assistantItems.push(toAssistantItem(item));
  }
  return turns;
}

function toAssistantItem(item: DisplayItem): AssistantItem {
  if (item.type === 'tool_group') return { type: 'tool_group', group: item };
  const { message } = item;
  if (message.type === CoworkMessageType.ToolUse) {
    return { type: 'tool_group', group: { type: 'tool_group', toolUse: message } };
  }
  return { type: message.type as 'assistant' | 'system' | 'tool_result', message };
}

/** Ids of all messages in the turn. Artifacts refer to the message in which they were found. */
export function getTurnMessageIds({ assistantItems }: ConversationTurn): Set<string> {
  return new Set(assistantItems.flatMap(messagesOf).map(({ id }) => id));
}

function messagesOf(item: AssistantItem): CoworkMessage[] {
  if (item.type !== 'tool_group') return [item.message];
  const { toolUse, toolResult } = item.group;
  return toolResult ? [toolUse, toolResult] : [toolUse];
}

/**
 * The new turns, with the old records wherever nothing has changed. A streamed word then changes one turn and one item
 * in it, and everything else that is on screen can see at once that it is still the same.
 */
export function reuseUnchangedTurns(
  previous: readonly ConversationTurn[],
  turns: readonly ConversationTurn[],
): ConversationTurn[] {
  const previousById = new Map(previous.map(turn => [turn.id, turn]));
  return turns.map(turn => {
    const old = previousById.get(turn.id);
    return old ? reuseTurn(old, turn) : turn;
  });
}

/**
 * While an answer is written, nothing but the last message changes. Then only its item is made anew, or a turn of a
 * thousand calls would be gone through at every word. Nothing for any other change.
 */
export function replaceLastAnswer(
  turns: readonly ConversationTurn[],
  before: readonly CoworkMessage[],
  messages: readonly CoworkMessage[],
): ConversationTurn[] | undefined {
  const last = messages.length - 1;
  const message = messages[last];
  const turn = turns.at(-1);
  const item = turn?.assistantItems.at(-1);
  if (item?.type !== 'assistant' || item.message !== before[last] || before.length !== messages.length)
    return undefined;
  if (message?.type !== CoworkMessageType.Assistant || isSilentAssistantMessage(message)) return undefined;
  if (messages.some((other, index) => other !== before[index] && index < last)) return undefined;
  const assistantItems = [...turn!.assistantItems.slice(0, -1), { type: 'assistant' as const, message }];
  return [...turns.slice(0, -1), { ...turn!, assistantItems }];
}

function reuseTurn(old: ConversationTurn, turn: ConversationTurn): ConversationTurn {
  const assistantItems = turn.assistantItems.map((item, index) => {
    const oldItem = old.assistantItems[index];
    return oldItem && isSameItem(oldItem, item) ? oldItem : item;
  });
  const isUnchanged =
    old.userMessage === turn.userMessage &&
    old.assistantItems.length === assistantItems.length &&
    assistantItems.every((item, index) => item === old.assistantItems[index]);
  return isUnchanged ? old : { ...turn, assistantItems };
}

function isSameItem(a: AssistantItem, b: AssistantItem): boolean {
  if (a.type === 'tool_group') {
    return b.type === 'tool_group' && a.group.toolUse === b.group.toolUse && a.group.toolResult === b.group.toolResult;
  }
  return b.type !== 'tool_group' && a.message === b.message;
}
