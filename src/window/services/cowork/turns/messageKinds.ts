import { CoworkMessageType, CoworkSystemMessageKind } from '@shared/cowork/enums';
import { isInternalCompactionSystemText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';

/** The agent answers with this text when it has nothing to say. */
export const isSilentAssistantMessage = ({ type, content }: CoworkMessage): boolean =>
  type === CoworkMessageType.Assistant && isSilentReplyText(content);

/** The runtime's own notice, which earlier versions stored as a message. */
export const isLegacyInternalCompactionSystemMessage = ({ type, content, metadata }: CoworkMessage): boolean =>
  type === CoworkMessageType.System && !metadata?.kind && isInternalCompactionSystemText(content);

/** Summary for the agent of a forked session. It is not shown. */
export const isForkCompactionSummaryMessage = (message: CoworkMessage): boolean =>
  isSystemMessageOfKind(message, CoworkSystemMessageKind.ForkCompactionSummary);

export const isContextCompactionMessage = (message: CoworkMessage): boolean =>
  isSystemMessageOfKind(message, CoworkSystemMessageKind.ContextCompaction);

/** Whether an answer, a thought or a notice has anything to show. */
export function isRenderableAssistantOrSystemMessage(message: CoworkMessage): boolean {
  if (
    isSilentAssistantMessage(message) ||
    isLegacyInternalCompactionSystemMessage(message) ||
    isForkCompactionSummaryMessage(message)
  ) {
    return false;
  }
  return hasText(message.content) || hasText(message.metadata?.error) || !!message.metadata?.isThinking;
}

const isSystemMessageOfKind = ({ type, metadata }: CoworkMessage, kind: CoworkSystemMessageKind): boolean =>
  type === CoworkMessageType.System && metadata?.kind === kind;
