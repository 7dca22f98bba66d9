/*
 * Keeps the state behind the agent tree: which agents are unfolded, the tasks loaded for each, and
 * which requests are running or have failed. Changes go through one function that updates a ref
 * and the React state together, so code that resumes after a request sees current data. Effects
 * follow the store's agents and sessions and drop or reload what no longer fits. The lists, the
 * agents and the marks on tasks are then combined into the nodes that the tree draws.
 */
import type { CoworkSessionSummary } from '@shared/cowork/records';
import { coworkService } from '@window/services/cowork';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useMemo, useRef, useState } from 'react';
import {
  type AgentLists,
  AgentSidebarPageSize,
  keepAgents,
  NO_LISTS,
  toAgentNodes,
  visibleTaskLimit,
  withId,
  withoutId,
} from './agentLists';
import { followSessions, mergeSessions, removeAgentSidebarTaskPreviews } from './previews';
import { agentIdOf } from './taskNode';

/**
 * Without any fields this means the first page of preview size, replacing what is loaded. A page
 * with an offset above 0 is added to the loaded tasks unless replace says otherwise.
 */
interface Page {
  offset?: number;
  limit?: number;
  /** Takes the place of what is loaded. */
  replace?: boolean;
  /** Loads in the background, without a loading indicator. */
  isQuiet?: boolean;
}

type PreviewChange = Partial<Pick<CoworkSessionSummary, 'title' | 'pinned' | 'pinOrder' | 'updatedAt'>>;

/** Each agent with its latest tasks, fetched page by page as the tree unfolds. */
export function useAgentSidebarState(previewSize: number = AgentSidebarPageSize.Preview) {
  const agents = useAppSelector(({ agent }) => agent.agents);
  const sessions = useAppSelector(({ cowork }) => cowork.sessions);
  const marks = useTaskMarks();

  // The initialiser runs once, so the agent that is current on mount starts unfolded. Later
  // switches do not unfold anything here.
  const [lists, setLists] = useState((): AgentLists => {
    const { currentAgentId } = store.getState().agent;
    return { ...NO_LISTS, previewSize, expandedAgentIds: [currentAgentId] };
  });
  // The latest state even before it is rendered, so that two quick clicks build on each other.
  const latest = useRef(lists);
  // Merges shallowly, so a changed map or list must be returned whole. The ref is written before
  // setLists, which lets several calls in a row each start from the result of the one before.
  const change = (changes: (lists: AgentLists) => Partial<AgentLists>) => {
    latest.current = { ...latest.current, ...changes(latest.current) };
    setLists(latest.current);
  };
  // Agents with at least one successful answer, even an empty one. A failed first request leaves
  // the agent out, so unfolding it again asks again.
  const loadedAgents = useRef(new Set<string>());
  /** Running requests by agent, each with its own token. An answer is dropped if its token is no longer here. */
  const runningRequests = useRef(new Map<string, symbol>());

  // Fetches one page and merges it into the agent's tasks. A failure marks the agent but keeps the
  // tasks it already had.
  const loadAgentTaskPreviews = async (
    agentId: string,
    { offset = 0, limit = latest.current.previewSize, replace = offset === 0, isQuiet }: Page = {},
  ): Promise<void> => {
    // The same page is not requested twice at once, but pages with another offset or limit may run
    // side by side. forgetAgents reads the agent back from the part before the first colon, so an
    // agent id must not contain one.
    const key = `${agentId}:${offset}:${limit}`;
    if (runningRequests.current.has(key)) return;
    const token = Symbol(key);
    runningRequests.current.set(key, token);
    change(({ loadingAgentIds, failedAgentIds }) => ({
      loadingAgentIds: isQuiet ? loadingAgentIds : withId(loadingAgentIds, agentId),
      failedAgentIds: withoutId(failedAgentIds, agentId),
    }));

    const answer = await coworkService.listSessionsForAgentPreview(agentId, limit, offset);
    // The entry is gone if the agent was forgotten meanwhile. If it was then requested again, the
    // key is back but with another token, and only the newer request may write its answer.
    if (runningRequests.current.get(key) !== token) return;
    runningRequests.current.delete(key);
    change(({ loadingAgentIds }) => ({ loadingAgentIds: withoutId(loadingAgentIds, agentId) }));
    if (!answer.success) {
      change(({ failedAgentIds }) => ({ failedAgentIds: withId(failedAgentIds, agentId) }));
      return;
    }
    loadedAgents.current.add(agentId);
    change(({ taskPreviewsByAgentId, hasMoreTasksByAgentId }) => {
      // An empty start discards the old tasks, including those that no longer exist. Otherwise the
      // new page is merged with what is there.
      const loaded = replace ? [] : (taskPreviewsByAgentId[agentId] ?? []);
      return {
        taskPreviewsByAgentId: { ...taskPreviewsByAgentId, [agentId]: mergeSessions(loaded, answer.sessions) },
        hasMoreTasksByAgentId: { ...hasMoreTasksByAgentId, [agentId]: answer.hasMore ?? false },
      };
    });
  };

  // Drops everything held for agents that fail the test. Removing their running requests makes
  // late answers ignored, which would otherwise bring a forgotten agent's tasks back.
  const forgetAgents = (isKept: (agentId: string) => boolean) => {
    for (const agentId of loadedAgents.current) if (!isKept(agentId)) loadedAgents.current.delete(agentId);
    for (const key of runningRequests.current.keys()) {
      if (!isKept(key.split(':')[0]!)) runningRequests.current.delete(key);
    }
    change(now => keepAgents(now, isKept));
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the list of agents alone
  useEffect(() => {
    if (agents.length === 0) return; // not loaded yet
    const enabled = new Set(agents.filter(agent => agent.enabled).map(({ id }) => id));
    // A disabled agent is forgotten like a removed one, so its tasks are fetched afresh once it is
    // enabled and unfolded again.
    forgetAgents(id => enabled.has(id));
  }, [agents]);

  // The list from the previous run, needed to find out what has left it. On the first run both are
  // the same, so nothing counts as gone.
  const knownSessions = useRef(sessions);
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the list of sessions alone
  useEffect(() => {
    const listed = new Set(sessions.map(({ id }) => id));
    const gone = knownSessions.current.filter(({ id }) => !listed.has(id));
    knownSessions.current = sessions;
    change(({ taskPreviewsByAgentId }) => ({ taskPreviewsByAgentId: followSessions(taskPreviewsByAgentId, sessions) }));
    // These are deleted or not on the first page. The main process knows which.
    for (const agentId of new Set(gone.map(agentIdOf))) {
      // Asks again for as many tasks as are loaded, so that an unfolded list does not shrink: with
      // 25 loaded and a preview size of 10 the limit is 25, with 3 loaded it is 10. Agents without
      // loaded tasks have nothing to correct.
      const { length } = latest.current.taskPreviewsByAgentId[agentId] ?? [];
      const limit = Math.max(length, latest.current.previewSize);
      if (length > 0) void loadAgentTaskPreviews(agentId, { limit, isQuiet: true });
    }
  }, [sessions]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the size alone
  useEffect(() => {
    // Must come first, because the requests below take their default limit from the latest state.
    change(() => ({ previewSize }));
    const { taskPreviewsByAgentId, hasMoreTasksByAgentId } = latest.current;
    for (const agentId of loadedAgents.current) {
      const { length } = taskPreviewsByAgentId[agentId] ?? [];
      // Only a grown preview can lack tasks. With 5 loaded, more available and a new size of 12,
      // the first 12 are fetched and replace the 5.
      if (length < previewSize && hasMoreTasksByAgentId[agentId])
        void loadAgentTaskPreviews(agentId, { isQuiet: true });
    }
  }, [previewSize]);

  const expandAgent = (agentId: string) => {
    change(({ expandedAgentIds }) => ({ expandedAgentIds: withId(expandedAgentIds, agentId) }));
    if (!loadedAgents.current.has(agentId)) void loadAgentTaskPreviews(agentId);
  };

  // The functions that change state work through refs, so one kept from an earlier render still
  // acts on the latest state. By contrast, agentNodes and hasAnswer show the state of their own
  // render.
  return {
    agentNodes: useMemo(() => toAgentNodes(agents, lists, marks), [agents, lists, marks]),
    expandAgent,
    /** Whether the agent's tasks were loaded or failed to load. */
    hasAnswer: (agentId: string) =>
      lists.taskPreviewsByAgentId[agentId] !== undefined || lists.failedAgentIds.includes(agentId),

    collapseAgent: (agentId: string) =>
      change(({ expandedAgentIds }) => ({ expandedAgentIds: withoutId(expandedAgentIds, agentId) })),

    async expandTasks(agentId: string): Promise<void> {
      expandAgent(agentId);
    },

    // Raises the visible limit before loading, so tasks that are already here appear at once. Only
    // the missing ones are requested.
    async loadMoreTasks(agentId: string): Promise<void> {
      const { ExpandBatch } = AgentSidebarPageSize;
      const nextLimit = visibleTaskLimit(latest.current, agentId) + ExpandBatch;
      change(({ expandedTaskListAgentIds, visibleTaskLimitByAgentId }) => ({
        expandedTaskListAgentIds: withId(expandedTaskListAgentIds, agentId),
        visibleTaskLimitByAgentId: { ...visibleTaskLimitByAgentId, [agentId]: nextLimit },
      }));
      const { taskPreviewsByAgentId, hasMoreTasksByAgentId } = latest.current;
      const { length } = taskPreviewsByAgentId[agentId] ?? [];
      if (length >= nextLimit || !hasMoreTasksByAgentId[agentId]) return;
      // Supposing a batch of 10 and 5 visible tasks, the next limit is 15. With 8 loaded, 7 are
      // missing, but a full batch of 10 is fetched from offset 8.
      const limit = Math.max(ExpandBatch, nextLimit - length);
      await loadAgentTaskPreviews(agentId, { offset: length, limit, replace: false });
    },

    // Hides the extra tasks but keeps them loaded, so showing more again may need no request.
    collapseTasks: (agentId: string) =>
      change(({ expandedTaskListAgentIds, visibleTaskLimitByAgentId }) => ({
        expandedTaskListAgentIds: withoutId(expandedTaskListAgentIds, agentId),
        visibleTaskLimitByAgentId: Object.fromEntries(
          Object.entries(visibleTaskLimitByAgentId).filter(([id]) => id !== agentId),
        ),
      })),

    retryLoadTasks: (agentId: string) => loadAgentTaskPreviews(agentId),

    removeTaskPreviews: (sessionIds: readonly string[]) =>
      change(({ taskPreviewsByAgentId }) => ({
        taskPreviewsByAgentId: removeAgentSidebarTaskPreviews(taskPreviewsByAgentId, sessionIds),
      })),

    // Looks through the lists of all agents, as the caller gives only the session. An unknown id
    // changes no task. The time becomes now unless the caller keeps it.
    patchTaskPreview: (sessionId: string, changes: PreviewChange, { preserveUpdatedAt = false } = {}) =>
      change(({ taskPreviewsByAgentId }) => ({
        taskPreviewsByAgentId: Object.fromEntries(
          Object.entries(taskPreviewsByAgentId).map(([agentId, previews]) => [
            agentId,
            previews.map(preview =>
              preview.id === sessionId
                ? { ...preview, ...changes, updatedAt: preserveUpdatedAt ? preview.updatedAt : Date.now() }
                : preview,
            ),
          ]),
        ),
      })),
  };
}

export type AgentSidebarState = ReturnType<typeof useAgentSidebarState>;

/**
 * Collects what marks a task as current, unread or waiting for an answer. The memo keeps the same
 * object while its sources stay the same, otherwise agentNodes would be rebuilt on each render.
 */
function useTaskMarks() {
  // A session that is being navigated to takes precedence over the current one.
  const currentSessionId = useAppSelector(({ cowork }) => cowork.sessionNavigationTargetId ?? cowork.currentSessionId);
  const unreadSessionIds = useAppSelector(({ cowork }) => cowork.unreadSessionIds);
  const pendingPermissions = useAppSelector(({ cowork }) => cowork.pendingPermissions);
  return useMemo(
    () => ({
      currentSessionId,
      unread: new Set(unreadSessionIds),
      waitingForUser: new Set(pendingPermissions.map(({ sessionId }) => sessionId)),
    }),
    [currentSessionId, unreadSessionIds, pendingPermissions],
  );
}
