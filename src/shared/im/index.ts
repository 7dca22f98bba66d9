export {
  ImPeerKind,
  imConversationDisplayName,
  type ParsedImConversationId,
  parseImConversationId,
} from './conversationId';
export { type ImPlatform, type ImPlatformDefinition, type ImPlatformRegion, PlatformRegistry } from './platforms';
