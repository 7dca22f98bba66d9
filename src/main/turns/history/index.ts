export {
  historyTailLooksLikeContextMaintenance,
  isContextMaintenanceToolEvent,
  messageHasContextMaintenanceToolCall,
} from './contextMaintenance';
export {
  extractCurrentTurnAssistantText,
  extractLastAssistantSegmentInTurn,
  extractSentFilePathsFromHistory,
  inspectCurrentTurnToolWork,
  type ToolWork,
} from './currentTurn';
export { getMediaStatusToolArgs, type MediaPollState, resolveMediaStatusToolDetails } from './mediaStatus';
export { extractTextBlocksAndSignals, isDroppedBoundaryTextBlockSubset, type TextBlocksAndSignals } from './textBlocks';
export { extractToolDetails, extractToolText } from './toolText';
