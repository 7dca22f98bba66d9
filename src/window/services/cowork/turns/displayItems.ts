import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { isLegacyInternalCompactionSystemMessage, isSilentAssistantMessage } from './messageKinds';

/** A tool call, with its result once there is one. */
export interface ToolGroupItem {
  type: 'tool_group';
  toolUse: CoworkMessage;
  toolResult?: CoworkMessage;
}

export type DisplayItem = { type: 'message'; message: CoworkMessage } | ToolGroupItem;

/**
 * Drops messages that the user need not see and joins each tool call with its result. A result without a known call id
 * goes to the call right before it, if that has no result yet.
 */
export function buildDisplayItems(messages: readonly CoworkMessage[]): DisplayItem[] {
  const items: DisplayItem[] = [];
  const groupByToolUseId = new Map<unknown, ToolGroupItem>();
  let openCall: ToolGroupItem | undefined;

  for (const message of messages) {
    if (isSilentAssistantMessage(message) || isLegacyInternalCompactionSystemMessage(message)) continue;
    const toolUseId = message.metadata?.toolUseId;

    if (message.type === CoworkMessageType.ToolUse) {
      openCall = { type: 'tool_group', toolUse: message };
      items.push(openCall);
      if (hasText(toolUseId)) groupByToolUseId.set(toolUseId, openCall);
      continue;
    }

    const unansweredCall: ToolGroupItem | undefined = openCall?.toolResult ? undefined : openCall;
    openCall = undefined;
    const call =
      message.type === CoworkMessageType.ToolResult ? (groupByToolUseId.get(toolUseId) ?? unansweredCall) : undefined;
    if (call) call.toolResult = message;
    else items.push({ type: 'message', message });
  }
  return items;
}
