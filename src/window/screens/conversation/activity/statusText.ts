import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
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
    const name = call.metadata?.toolName?.trim();
    return name ? `${t('coworkToolRunning')} ${name}...` : t('coworkWorking');
  }
  return isLongWaiting ? t('coworkModelResponseWaitingLong') : t('coworkWorking');
}

/** Of the current turn: a call of an earlier one that was stopped will never be answered. */
function findUnansweredCall(messages: readonly CoworkMessage[]): CoworkMessage | undefined {
  const turn = messages.slice(messages.findLastIndex(({ type }) => type === CoworkMessageType.User) + 1);
  const answered = new Set<unknown>();
  for (const { type, metadata } of turn) {
    // Output that still grows is no answer yet.
    if (type === CoworkMessageType.ToolResult && !metadata?.isStreaming) answered.add(metadata?.toolUseId);
  }
  return turn.findLast(({ type, metadata }) => {
    const id = metadata?.toolUseId;
    return type === CoworkMessageType.ToolUse && (typeof id !== 'string' || !answered.has(id));
  });
}
