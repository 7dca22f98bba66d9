export { getChannelTitlePrefix } from './channelTitle';
export { extractOpenClawAssistantStreamParts, extractOpenClawAssistantStreamText } from './history/assistantStreamText';
export {
  buildScheduledReminderSystemMessage,
  extractGatewayHistoryEntries,
  extractGatewayHistoryEntry,
  extractGatewayMessageText,
  extractGatewayMessageThinking,
  type GatewayHistoryEntry,
} from './history/gatewayHistory';
export {
  getCoworkParentSessionId,
  isCoworkSessionBoundToIm,
  MAX_PARENT_LOOKUP_DEPTH,
  resolveCoworkSessionIdByOpenClawSessionKey,
  resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey,
} from './localSessionResolver';
export { buildOpenClawLocalTimeContextPrompt } from './localTimeContext';
export { SubagentMessageStore } from './subagents/subagentMessageStore';
export { SubagentRunStore } from './subagents/subagentRunStore';
