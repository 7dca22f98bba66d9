/*
 * Renders one agent's tasks, a note if there are none, and at most one row below them to retry,
 * show more or show less. The list that useSteadyTasks returns is the one drawn, counted and
 * tested for emptiness, and its pointer handlers go on the list element. A load error takes
 * precedence over the other rows, so more and less are not offered until it is gone.
 */
import { t } from '@window/services/i18n';
import { getAgentType, reportSidebarAction } from '../analytics';
import { type BatchSelection, toBatchItem } from '../batch/useBatchSelection';
import { ExpandAgentTasksRow } from './ExpandAgentTasksRow';
import type { AgentSidebarAgentNode } from './state/agentLists';
import type { AgentSidebarState } from './state/useAgentSidebarState';
import { type TaskActions, TaskRow } from './TaskRow';
import { useSteadyTasks } from './useSteadyTasks';

interface TaskGroupProps {
  agent: AgentSidebarAgentNode;
  state: AgentSidebarState;
  actions: TaskActions;
  batch: BatchSelection;
}

/** An agent's tasks, and the way to more of them. */
export function TaskGroup({ agent, state, actions, batch }: TaskGroupProps) {
  const { id, isLoadingTasks, hasLoadError, canExpandTasks, canCollapseTasks } = agent;
  const { tasks, ...pointerEvents } = useSteadyTasks(agent.tasks);
  // Undefined makes TaskRow draw its usual form, so tick boxes appear only under the agent that
  // the batch belongs to.
  const selectionOf = (taskId: string) => {
    if (batch.batchAgentId !== id) return undefined;
    const { key } = toBatchItem(taskId);
    return { isTicked: batch.selectedKeys.includes(key), toggle: () => batch.toggle(key) };
  };
  // Builds a click handler. The report goes first, so visibleTaskCount is the number of tasks
  // shown before the action changes the list.
  const act = (actionType: string, action: (agentId: string) => unknown) => () => {
    reportSidebarAction(actionType, { agentType: getAgentType(id), visibleTaskCount: tasks.length });
    void action(id);
  };
  const collapse = act('task_list_collapse', state.collapseTasks);
  // While loading or after an error an empty list proves nothing, so the note stays away.
  const isEmpty = tasks.length === 0 && !isLoadingTasks && !hasLoadError;

  return (
    <div className="pb-2">
      {isEmpty && <p className="px-2 py-1 text-small text-text-muted">{t('sidebarNoTasks')}</p>}
      <ul {...pointerEvents}>
        {tasks.map(task => (
          <TaskRow key={task.id} task={task} actions={actions} selection={selectionOf(task.id)} />
        ))}
      </ul>
      {hasLoadError ? (
        <ExpandAgentTasksRow
          isLoading={isLoadingTasks}
          label={t('taskListRetry')}
          onClick={act('task_list_retry_load', state.retryLoadTasks)}
        />
      ) : canExpandTasks ? (
        <ExpandAgentTasksRow
          isLoading={isLoadingTasks}
          label={t('taskListMore')}
          onClick={act('task_list_expand_more', state.loadMoreTasks)}
          secondaryLabel={canCollapseTasks ? t('taskListLess') : undefined}
          onSecondaryClick={collapse}
        />
      ) : (
        canCollapseTasks && <ExpandAgentTasksRow isLoading={false} label={t('taskListLess')} onClick={collapse} />
      )}
    </div>
  );
}
