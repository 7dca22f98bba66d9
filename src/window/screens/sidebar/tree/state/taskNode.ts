/*
 * Turns a session record into the node that a task row draws. The marks hold what the record
 * itself does not say: which session is current, which are unread and which wait for the user.
 * From these and the status comes the single indicator of the node.
 */
import { AgentId } from '@shared/agents/constants';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkSessionSummary } from '@shared/cowork/records';

export const AgentSidebarIndicator = {
  PendingPermission: 'pending_permission',
  Running: 'running',
  CompletedUnread: 'completed_unread',
  FailedUnread: 'failed_unread',
  None: 'none',
} as const;
export type AgentSidebarIndicator = (typeof AgentSidebarIndicator)[keyof typeof AgentSidebarIndicator];

export interface AgentSidebarTaskNode
  extends Pick<CoworkSessionSummary, 'id' | 'title' | 'status' | 'pinned' | 'updatedAt' | 'createdAt'> {
  agentId: string;
  pinOrder: number | null;
  indicator: AgentSidebarIndicator;
  isSelected: boolean;
}

/** What the state knows of all sessions, as the nodes need it. */
export interface TaskMarks {
  /**
   * With null no task is selected, since no session id equals it.
   */
  currentSessionId: string | null;
  unread: ReadonlySet<string>;
  waitingForUser: ReadonlySet<string>;
}

/**
 * A missing, empty or blank id stands for the main agent, so ' ' and undefined land in the same
 * list.
 */
export const agentIdOf = ({ agentId }: { agentId?: string }): string => agentId?.trim() || AgentId.Main;

export function deriveAgentSidebarIndicator(
  { id, status }: Pick<CoworkSessionSummary, 'id' | 'status'>,
  { unread, waitingForUser }: Pick<TaskMarks, 'unread' | 'waitingForUser'>,
): AgentSidebarIndicator {
  // The order sets the priority: a running task that waits for the user shows the question, not
  // the spinner.
  if (waitingForUser.has(id)) return AgentSidebarIndicator.PendingPermission;
  if (status === CoworkSessionStatus.Running) return AgentSidebarIndicator.Running;
  // From here on only unread tasks matter; a finished task that has been read shows nothing.
  if (!unread.has(id)) return AgentSidebarIndicator.None;
  if (status === CoworkSessionStatus.Error) return AgentSidebarIndicator.FailedUnread;
  // Unread alone is not enough: an idle session gets None.
  return status === CoworkSessionStatus.Completed ? AgentSidebarIndicator.CompletedUnread : AgentSidebarIndicator.None;
}

export function toAgentSidebarTaskNode(session: CoworkSessionSummary, marks: TaskMarks): AgentSidebarTaskNode {
  const { id, title, status, pinned, pinOrder, updatedAt, createdAt } = session;
  return {
    id,
    title,
    status,
    pinned,
    updatedAt,
    createdAt,
    agentId: agentIdOf(session),
    pinOrder: pinOrder ?? null,
    indicator: deriveAgentSidebarIndicator(session, marks),
    isSelected: marks.currentSessionId === id,
  };
}
