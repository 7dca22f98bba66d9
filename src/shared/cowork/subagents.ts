export type SubagentRunStatus = 'running' | 'done' | 'error';

/** One task that an agent has delegated to a helper. */
export interface SubagentRunSummary {
  /** The tool call that started the run. */
  id: string;
  /** The agent that works on it. */
  agentId?: string | null;
  task?: string | null;
  label?: string | null;
  sessionKey?: string | null;
  /** The helper's session, if it is listed in the sidebar. */
  childCoworkSessionId?: string | null;
  status: SubagentRunStatus;
  createdAt: number;
  /** Null while it is running. */
  endedAt?: number | null;
}

export interface SubagentRun extends SubagentRunSummary {
  parentSessionId: string;
}

/** The fields about the parent are null if its session was deleted. */
export interface SubagentRunOfAgent extends SubagentRun {
  parentAgentId: string | null;
  parentTitle: string | null;
  parentUpdatedAt: number | null;
}
