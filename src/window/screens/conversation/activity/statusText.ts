import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';

/** What the agent is busy with, or waits for. */
export function getStreamingActivityStatusText(
  messages: readonly CoworkMessage[],
  isContextMaintenance = false,
  isLongWaiting = false,
): string {
  if (isContextMaintenance) return t('coworkContextMaintenanceRunning');
  const call = findUnansweredCall(messages);
  if (call) {
    const name = trimmedText(call.metadata?.toolName);
    return name ? `${t('coworkToolRunning')} ${name}...` : t('coworkWorking');
  }
  return isLongWaiting ? t('coworkModelResponseWaitingLong') : t('coworkWorking');
}

/** Of the current turn: a call of an earlier one that was stopped will never be answered. */
function findUnansweredCall(messages: readonly CoworkMessage[]): CoworkMessage | undefined {
  const answered = new Set<unknown>();
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    const message = messages[index]!;
    const { toolUseId: id, isStreaming } = message.metadata ?? {};
    if (message.type === CoworkMessageType.User) return undefined;
    // Output that still grows is no answer yet.
    if (message.type === CoworkMessageType.ToolResult && !isStreaming) answered.add(id);
    if (message.type === CoworkMessageType.ToolUse && (typeof id !== 'string' || !answered.has(id))) return message;
  }
  return undefined;
}
