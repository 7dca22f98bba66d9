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
export { reachesQuestion } from './history/lastAnswer';
export {
  type BackfillableHistoryToolEntry,
  collectBackfillableHistoryToolEntries,
  getHistoryToolCallId,
  isHistoryToolResultRole,
} from './history/toolEntries';
export { OpenClawTurnHistorySync } from './history/turnHistorySync';
export { noDeliveryMirrors, scheduleImConversationSyncAfterCronDelivery } from './jobs/deliveries';
export { resolveOrCreateCronSession } from './jobs/jobSessions';
export { cronRunMark, getCronRunHistorySessionKey, hasCronRunHistoryForSession } from './jobs/runHistory';
export type { ShownRun } from './jobs/runHistorySync';
export { fetchSessionByKey } from './jobs/transientSession';
export {
  isCoworkSessionBoundToIm,
  resolveCoworkSessionIdByOpenClawSessionKey,
  resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey,
} from './localSessionResolver';
export { buildOpenClawLocalTimeContextPrompt } from './localTimeContext';
export { createSessionHistorySync, type SessionHistorySync } from './sessionHistorySync';
export { endingOf, SubagentSessionMaterializer } from './subagents/childSessions';
export { SubagentMessageStore } from './subagents/subagentMessageStore';
export { SubagentRunStore } from './subagents/subagentRunStore';
export { SubagentTracker } from './subagents/subagentTracker';
export {
  buildOpenClawTranscriptOversizedError,
  inspectOpenClawTranscriptSafety,
  inspectTranscriptFile,
  type TranscriptSafetyInspection,
} from './transcripts/transcriptSafety';
