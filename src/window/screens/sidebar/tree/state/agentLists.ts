/*
 * Holds what the tree knows of each agent's tasks and turns it into the nodes that the sidebar
 * draws. The state is immutable: its helpers return a new value only if something changed and the
 * same reference otherwise, so callers can compare by identity. toAgentNodes combines the agents,
 * these lists and the task marks, and visibleTaskLimit decides how many tasks of each agent come
 * through.
 */
import type { AgentSummary } from '@window/state/agentSlice';
import { sortAgentSidebarAgents, sortAgentSidebarTasks } from './order';
import type { TaskPreviews } from './previews';
import { type AgentSidebarTaskNode, type TaskMarks, toAgentSidebarTaskNode } from './taskNode';

export const AgentSidebarPageSize = {
  /** What an agent shows at first, unless it is the only one. */
  Preview: 6,
  /** What each "show more" adds. */
  ExpandBatch: 10,
} as const;

/** What the tree knows of each agent, by agent id. */
export interface AgentLists {
  /** How many tasks an agent shows at first. */
  previewSize: number;
  /**
   * May hold more tasks than are shown, in any order; toAgentNodes sorts and cuts them.
   */
  taskPreviewsByAgentId: TaskPreviews;
  /** Whether the last page said that there are more. */
  hasMoreTasksByAgentId: Readonly<Record<string, boolean>>;
  loadingAgentIds: readonly string[];
  failedAgentIds: readonly string[];
  expandedAgentIds: readonly string[];
  /** Those that show more than the preview. */
  expandedTaskListAgentIds: readonly string[];
  /**
   * An entry here overrides the limit worked out from previewSize.
   */
  visibleTaskLimitByAgentId: Readonly<Record<string, number>>;
}

export const NO_LISTS: AgentLists = {
  previewSize: AgentSidebarPageSize.Preview,
  taskPreviewsByAgentId: {},
  hasMoreTasksByAgentId: {},
  loadingAgentIds: [],
  failedAgentIds: [],
  expandedAgentIds: [],
  expandedTaskListAgentIds: [],
  visibleTaskLimitByAgentId: {},
};

export interface AgentSidebarAgentNode extends AgentSummary {
  isExpanded: boolean;
  isTaskListExpanded: boolean;
  canExpandTasks: boolean;
  canCollapseTasks: boolean;
  isLoadingTasks: boolean;
  hasLoadError: boolean;
  tasks: AgentSidebarTaskNode[];
}

/**
 * Keeps ids unique, and returns the same array if the id is already there.
 */
export const withId = (ids: readonly string[], id: string) => (ids.includes(id) ? ids : [...ids, id]);
export const withoutId = (ids: readonly string[], id: string) =>
  ids.includes(id) ? ids.filter(each => each !== id) : ids;

/**
 * With the default preview an agent shows 6 tasks, or 6 + 10 = 16 once its list is extended. A
 * stored limit replaces either number, even if it is 0.
 */
export function visibleTaskLimit(lists: AgentLists, agentId: string): number {
  const isExtended = lists.expandedTaskListAgentIds.includes(agentId);
  const usual = lists.previewSize + (isExtended ? AgentSidebarPageSize.ExpandBatch : 0);
  return lists.visibleTaskLimitByAgentId[agentId] ?? usual;
}

/**
 * Disabled agents are left out. An agent without a preview entry gets an empty task list rather
 * than being dropped.
 */
export const toAgentNodes = (agents: readonly AgentSummary[], lists: AgentLists, marks: TaskMarks) =>
  sortAgentSidebarAgents(agents.filter(({ enabled }) => enabled)).map((agent): AgentSidebarAgentNode => {
    const { id } = agent;
    // Sorting has to come before the cut at the limit, or a pinned or recent task late in the list
    // would be missing.
    const tasks = sortAgentSidebarTasks(lists.taskPreviewsByAgentId[id] ?? []);
    const limit = visibleTaskLimit(lists, id);
    const isTaskListExpanded = lists.expandedTaskListAgentIds.includes(id);
    return {
      ...agent,
      isExpanded: lists.expandedAgentIds.includes(id),
      isTaskListExpanded,
      canExpandTasks: (lists.hasMoreTasksByAgentId[id] ?? false) || tasks.length > limit,
      canCollapseTasks: isTaskListExpanded,
      isLoadingTasks: lists.loadingAgentIds.includes(id),
      hasLoadError: lists.failedAgentIds.includes(id),
      tasks: tasks.slice(0, limit).map(session => toAgentSidebarTaskNode(session, marks)),
    };
  });

/** Removes all agents but the given ones. Returns the same record if nothing was removed. */
export function keepAgents(lists: AgentLists, isKept: (agentId: string) => boolean): AgentLists {
  // An empty list passes the every test, so it too keeps its reference.
  const keepIds = (ids: readonly string[]) => (ids.every(isKept) ? ids : ids.filter(isKept));
  const keepEntries = <Value>(record: Readonly<Record<string, Value>>) =>
    Object.keys(record).every(isKept)
      ? record
      : Object.fromEntries(Object.entries(record).filter(([agentId]) => isKept(agentId)));
  const kept: AgentLists = {
    previewSize: lists.previewSize,
    taskPreviewsByAgentId: keepEntries(lists.taskPreviewsByAgentId),
    hasMoreTasksByAgentId: keepEntries(lists.hasMoreTasksByAgentId),
    loadingAgentIds: keepIds(lists.loadingAgentIds),
    failedAgentIds: keepIds(lists.failedAgentIds),
    expandedAgentIds: keepIds(lists.expandedAgentIds),
    expandedTaskListAgentIds: keepIds(lists.expandedTaskListAgentIds),
    visibleTaskLimitByAgentId: keepEntries(lists.visibleTaskLimitByAgentId),
  };
  // Compares references, which works because keepIds and keepEntries hand back their argument when
  // nothing was removed. A field added to AgentLists must be carried over in the same way.
  const hasLost = (Object.keys(kept) as (keyof AgentLists)[]).some(name => kept[name] !== lists[name]);
  return hasLost ? kept : lists;
}
