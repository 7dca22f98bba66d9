/*
 * Sorts copies of the task and agent lists, pinned ones first. Each comparison falls through to
 * the next key when it yields 0 or false.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import type { AgentSummary } from '@window/state/agentSlice';

type TaskOrder = Pick<CoworkSessionSummary, 'pinned' | 'pinOrder' | 'updatedAt' | 'createdAt'>;

/**
 * A pinned task without a place uses its time instead, which puts it behind small place numbers.
 */
const pinKey = ({ pinOrder, updatedAt, createdAt }: TaskOrder): number => pinOrder ?? updatedAt ?? createdAt;
const recencyKey = ({ updatedAt, createdAt }: TaskOrder): number => updatedAt || createdAt;

/** Pinned tasks first, as they were pinned; then the latest. */
export const sortAgentSidebarTasks = <Task extends TaskOrder>(tasks: readonly Task[]): Task[] =>
  [...tasks].sort(
    (a, b) =>
      Number(b.pinned) - Number(a.pinned) ||
      (a.pinned && pinKey(a) - pinKey(b)) ||
      recencyKey(b) - recencyKey(a) ||
      b.createdAt - a.createdAt,
  );

type AgentOrder = Pick<AgentSummary, 'pinned' | 'pinOrder' | 'sortOrder'>;

/**
 * A sortOrder wins over pinOrder, which counts only for pinned agents. Two agents without either
 * compare as equal, and the stable sort keeps their order.
 */
const orderKey = ({ pinned, pinOrder, sortOrder }: AgentOrder): number =>
  sortOrder ?? (pinned ? pinOrder : null) ?? Number.MAX_SAFE_INTEGER;

/** Agents without a stored position come last in their group, in list order. */
export const sortAgentSidebarAgents = <Agent extends AgentOrder>(agents: readonly Agent[]): Agent[] =>
  [...agents].sort((a, b) => Number(b.pinned) - Number(a.pinned) || orderKey(a) - orderKey(b));
