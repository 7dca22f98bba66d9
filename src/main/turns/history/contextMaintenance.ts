import { extractGatewayMessageText } from '@main/sync';
import { isPreCompactionMemoryFlushPromptText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import { isRecord } from '@shared/json';
import { toolCallsOf } from './currentTurn';

const DAILY_MEMORY_FILE = /(?:^|\/)memory\/\d{4}-\d{2}-\d{2}\.md$/;

/** Before a compaction the runtime lets the agent save what it knows into the memory file of the day. */
export function isContextMaintenanceToolEvent({ name, args }: { name?: unknown; args?: unknown }): boolean {
  const tool = typeof name === 'string' ? name.trim().toLowerCase() : '';
  if (tool !== 'read' && tool !== 'write') return false;
  return isRecord(args) && typeof args.path === 'string' && DAILY_MEMORY_FILE.test(args.path);
}

export function messageHasContextMaintenanceToolCall(message: unknown): boolean {
  return toolCallsOf(message).some(call => isContextMaintenanceToolEvent({ name: call.name, args: call.arguments }));
}

/** Returns whether the history ends with such memory work and not with the user's turn. */
export function historyTailLooksLikeContextMaintenance(history: unknown[]): boolean {
  let maintenance = false;
  for (const message of history.filter(isRecord).reverse()) {
    if (message.role === 'user') {
      return maintenance && isPreCompactionMemoryFlushPromptText(extractGatewayMessageText(message));
    }
    if (message.role === 'assistant') {
      maintenance ||=
        messageHasContextMaintenanceToolCall(message) || isSilentReplyText(extractGatewayMessageText(message));
    } else if (message.role !== 'toolResult' && message.role !== 'system') {
      return false;
    }
  }
  return false;
}
