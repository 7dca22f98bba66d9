/** Maps a platform, or one of its accounts (`<platform>:<instanceId>`), to the agent that answers there. */
export type PlatformAgentBindings = Record<string, string>;

/** The session in which a conversation of an instant messenger is shown. */
export interface IMSessionMapping {
  /** In lower case: it comes from the runtime's session key. */
  imConversationId: string;
  platform: string;
  coworkSessionId: string;
  /** The default agent if absent. */
  agentId?: string;
  openClawSessionKey?: string;
  createdAt: number;
  lastActiveAt: number;
}

export interface IMStore {
  /** Returns those of a platform, last used first. With an account also every group, because groups name no account. */
  listSessionMappings(platform: string, accountId?: string): IMSessionMapping[];
  getSessionMapping(conversationId: string, platform: string): IMSessionMapping | null;
  getIMSettings(): { platformAgentBindings?: PlatformAgentBindings };
  /** Other settings stay unchanged. */
  setIMSettings(settings: { platformAgentBindings: PlatformAgentBindings }): void;
  getSessionMappingByCoworkSessionId(sessionId: string): unknown;
  deleteSessionMappingByCoworkSessionId(sessionId: string): unknown;
}

export interface IMGatewayManager {
  getIMStore(): IMStore | null;
  /** Returns the settings of each platform: a list of bots in `instances`, or one bot. */
  getConfig(): Record<string, unknown> | null;
  /** Finds out how to answer in a conversation before something is sent there. Never fails. */
  primeConversationReplyRoute(platform: string, conversationId: string, sessionId: string): Promise<void>;
}

/** What other domains need of the conversations in instant messengers. */
export interface Im {
  /** Returns null until IM is set up, and throws when it cannot start. */
  getIMGatewayManager(): IMGatewayManager | null;
  refreshImSessionWorkingDirectoriesForAgent(agentId: string): unknown;
}

export const noIm: Im = {
  getIMGatewayManager: () => null,
  refreshImSessionWorkingDirectoriesForAgent() {},
};
