export type SubagentRunStatus = 'running' | 'done' | 'error';

/** One piece of work that an agent has handed to a helper. */
export interface SubagentRunSummary {
  /** The tool call that started the run. */
  id: string;
  /** Whose agent does the work. */
  agentId?: string | null;
  task?: string | null;
  label?: string | null;
  sessionKey?: string | null;
  /** The helper's own task in the sidebar, where it has one. */
  childCoworkSessionId?: string | null;
  status: SubagentRunStatus;
  createdAt: number;
  /** Null while it is running. */
  endedAt?: number | null;
}

export interface SubagentRun extends SubagentRunSummary {
  parentSessionId: string;
}

/** Its parent's fields are null when the parent session was deleted. */
export interface SubagentRunOfAgent extends SubagentRun {
  parentAgentId: string | null;
  parentTitle: string | null;
  parentUpdatedAt: number | null;
}
