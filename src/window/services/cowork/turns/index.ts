export { getContextCompactionMessageLabel } from './compactionLabel';
export {
  type AssistantItem,
  buildConversationTurns,
  type ConversationTurn,
  getTurnMessageIds,
  replaceLastAnswer,
  reuseUnchangedTurns,
} from './conversationTurns';
export { buildDisplayItems, type DisplayItem, type ToolGroupItem } from './displayItems';
export {
  isContextCompactionMessage,
  isForkCompactionSummaryMessage,
  isRenderableAssistantOrSystemMessage,
  isSilentAssistantMessage,
} from './messageKinds';
export { getSubagentDisplayInitial, getSubagentDisplayName } from './subagentName';
export { normalizeToolName } from './toolName';
export { parseUserMessageForDisplay } from './userMessageText';
