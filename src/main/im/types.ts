/** Maps a platform, or one of its accounts (`<platform>:<instanceId>`), to the agent that answers there. */
export type PlatformAgentBindings = Record<string, string>;

export interface IMStore {
  getIMSettings(): { platformAgentBindings?: PlatformAgentBindings };
  /** Other settings stay unchanged. */
  setIMSettings(settings: { platformAgentBindings: PlatformAgentBindings }): void;
  getSessionMappingByCoworkSessionId(sessionId: string): unknown;
  deleteSessionMappingByCoworkSessionId(sessionId: string): unknown;
}

/** What other domains need of the conversations in instant messengers. */
export interface Im {
  /** Returns null until IM is set up, and throws when it cannot start. */
  getIMGatewayManager(): { getIMStore(): IMStore | null } | null;
  refreshImSessionWorkingDirectoriesForAgent(agentId: string): unknown;
}

export const noIm: Im = {
  getIMGatewayManager: () => null,
  refreshImSessionWorkingDirectoriesForAgent() {},
};
