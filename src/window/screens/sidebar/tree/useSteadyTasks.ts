import { useState } from 'react';
import { sortAgentSidebarTasks } from './state/order';
import type { AgentSidebarTaskNode } from './state/taskNode';

/**
 * A task moves up when its run ends. While the pointer is over the list, the tasks stay where they are, so that nobody
 * clicks one that has just come under the pointer.
 */
export function useSteadyTasks(tasks: readonly AgentSidebarTaskNode[]) {
  const [timesOnEnter, setTimesOnEnter] = useState<ReadonlyMap<string, number>>();
  const ordered =
    timesOnEnter &&
    sortAgentSidebarTasks(
      tasks.map(task => ({ ...task, updatedAt: timesOnEnter.get(task.id) ?? task.updatedAt, task })),
    );
  return {
    // They keep only their places: each row shows when its task was last at work.
    tasks: ordered?.map(({ task }) => task) ?? tasks,
    onPointerEnter: () => setTimesOnEnter(new Map(tasks.map(({ id, updatedAt }) => [id, updatedAt]))),
    onPointerLeave: () => setTimesOnEnter(undefined),
  };
}
