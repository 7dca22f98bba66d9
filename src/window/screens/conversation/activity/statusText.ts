import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { normalizeToolName } from '@window/services/cowork/turns';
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

/** Whether the agent can do nothing before its helpers have reported. `isQuiet`: it has written nothing for a while. */
export function isWaitingForHelpers(messages: readonly CoworkMessage[], isQuiet: boolean): boolean {
  const call = findUnansweredCall(messages);
  return call ? normalizeToolName(trimmedText(call.metadata?.toolName)) === 'sessionsyield' : isQuiet;
}

/** Looks only at the current turn, because a call of an earlier, stopped turn never gets a result. */
function findUnansweredCall(messages: readonly CoworkMessage[]): CoworkMessage | undefined {
  const answered = new Set<unknown>();
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    const message = messages[index]!;
    const { toolUseId: id, isStreaming } = message.metadata ?? {};
    if (message.type === CoworkMessageType.User) return undefined;
    // Partial output does not count as a result.
    if (message.type === CoworkMessageType.ToolResult && !isStreaming) answered.add(id);
    if (message.type === CoworkMessageType.ToolUse && (typeof id !== 'string' || !answered.has(id))) return message;
  }
  return undefined;
}
