export { getChannelTitlePrefix } from './channelTitle';
export {
  getCoworkParentSessionId,
  isCoworkSessionBoundToIm,
  MAX_PARENT_LOOKUP_DEPTH,
  resolveCoworkSessionIdByOpenClawSessionKey,
  resolveLocalDesktopCoworkSessionIdByOpenClawSessionKey,
} from './localSessionResolver';
export { SubagentMessageStore } from './subagents/subagentMessageStore';
export { SubagentRunStore } from './subagents/subagentRunStore';
