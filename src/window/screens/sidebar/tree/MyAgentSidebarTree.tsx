/*
 * Renders the scrolling tree of agents and tasks and owns the dialogs and panels that open from
 * it. useAgentSidebarState supplies the agent nodes; the rows report presses through action
 * objects, which either call a service or action at once or set local state that opens a dialog. A
 * batch selection is started here for one agent, and its object is shared by the task groups and
 * the bar under the tree.
 */
import { closestCenter, DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from '@dnd-kit/core';
import { arrayMove, SortableContext, verticalListSortingStrategy } from '@dnd-kit/sortable';
import { agentService } from '@window/services/agents';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { ConfirmDialog, classNames } from '@window/widgets';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { AgentCreateModal, AgentSettingsPanel, DeleteAgentDialog } from '../../agents';
import { reportTaskSelected } from '../analytics';
import { BatchBar } from '../batch/BatchBar';
import { toBatchItem, useBatchSelection } from '../batch/useBatchSelection';
import { handleSelectSession } from '../selectSession';
import { AgentTreeNode } from './AgentTreeNode';
import { createAgentTask, deleteAgent, reportAgentMenuOpen, toggleAgentPinned } from './agentActions';
import { MyAgentSidebarHeader } from './MyAgentSidebarHeader';
import { SortableAgentNode } from './SortableAgentNode';
import type { AgentSidebarAgentNode } from './state/agentLists';
import type { AgentSidebarTaskNode } from './state/taskNode';
import { useAgentSidebarState } from './state/useAgentSidebarState';
import { TaskGroup } from './TaskGroup';
import { deleteTask, renameTask, shareTask, toggleTaskPinned } from './taskActions';
import { usePreviewSize } from './usePreviewSize';
import { useTreeShortcuts } from './useTreeShortcuts';

/** Updates the ages of the tasks every minute. */
const REDRAW_MS = 60_000;

/** The library would tell those who hear the page, in English, of keys that do not move agents. */
const nothing = () => undefined;
const SILENT = {
  screenReaderInstructions: { draggable: '' },
  announcements: { onDragStart: nothing, onDragOver: nothing, onDragEnd: nothing, onDragCancel: nothing },
};

interface MyAgentSidebarTreeProps {
  onShowCowork(): void;
  onSetUpModel(): void;
}

/** The user's agents, each with its latest tasks. */
export function MyAgentSidebarTree({ onShowCowork, onSetUpModel }: MyAgentSidebarTreeProps) {
  const tree = useRef<HTMLDivElement>(null);
  // The ref itself is passed, because the element does not exist yet during the first render.
  const state = useAgentSidebarState(usePreviewSize(tree));
  const { agentNodes, expandAgent, collapseAgent } = state;
  // Once a batch is deleted, its session ids go to the tree's state, which does not depend on
  // BatchBar for that.
  const batch = useBatchSelection(state.removeTaskPreviews);
  const [taskToDelete, setTaskToDelete] = useState<AgentSidebarTaskNode>();
  const [isCreatingAgent, setIsCreatingAgent] = useState(false);
  const [settingsAgentId, setSettingsAgentId] = useState<string>();
  const [agentToDelete, setAgentToDelete] = useState<AgentSidebarAgentNode>();
  // A press becomes a drag only after 6 pixels of movement, so ordinary clicks still toggle agents
  // and open tasks.
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 6 } }));
  useTreeShortcuts(state, onShowCowork);
  useRedraw(REDRAW_MS);

  const currentAgentId = useAppSelector(({ agent }) => agent.currentAgentId);
  const hasCurrentAgent = agentNodes.some(({ id }) => id === currentAgentId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: opened once, then the user's to close
  useEffect(() => {
    // Waits until the agent is in the list. When another agent becomes current later, that one is
    // expanded too.
    if (hasCurrentAgent) expandAgent(currentAgentId);
  }, [hasCurrentAgent, currentAgentId]);

  // Wait for the first tasks, which would otherwise push down the rows below them.
  const isSettled = useRef(false);
  // Once true, this stays true, so switching later to an agent without loaded tasks does not hide
  // the tree again. If the current agent is not in the list, there is nothing to wait for. A ref
  // is enough, as the value is set before the class name below reads it in the same render.
  isSettled.current ||= !hasCurrentAgent || state.hasAnswer(currentAgentId);

  const taskActions = {
    select(task: AgentSidebarTaskNode) {
      reportTaskSelected(task);
      void handleSelectSession(task, onShowCowork);
    },
    rename: (task: AgentSidebarTaskNode, title: string) => void renameTask(task, title, state),
    togglePinned: (task: AgentSidebarTaskNode) => void toggleTaskPinned(task, state),
    share: (task: AgentSidebarTaskNode) => void shareTask(task, onShowCowork),
    requestDelete: setTaskToDelete,
  };

  const reorder = async ({ active, over }: DragEndEvent) => {
    // Nothing to save when the drop has no target or the agent lands on itself.
    if (!over || active.id === over.id) return;
    const ids = agentNodes.map(({ id }) => id);
    // arrayMove takes the agent out and inserts it at the target's index: in a, b, c, dropping a
    // on c gives b, c, a. Ids in dnd-kit may be numbers or strings, hence the conversion.
    const order = arrayMove(ids, ids.indexOf(String(active.id)), ids.indexOf(String(over.id)));
    if (!(await agentService.reorderAgents(order))) showErrorToast(t('agentReorderFailed'));
  };

  // Undefined while no selection runs, and also if its agent leaves the list; the bar then
  // disappears and no longer keeps agents from being dragged.
  const batchAgent = agentNodes.find(({ id }) => id === batch.batchAgentId);
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys go from row to row */}
      <div
        ref={tree}
        className={classNames('min-h-0 flex-1 overflow-y-auto', !isSettled.current && 'invisible')}
        onKeyDown={moveBetweenRows}
      >
        <MyAgentSidebarHeader onCreateAgent={() => setIsCreatingAgent(true)} />
        <DndContext sensors={sensors} collisionDetection={closestCenter} accessibility={SILENT} onDragEnd={reorder}>
          <SortableContext items={agentNodes.map(({ id }) => id)} strategy={verticalListSortingStrategy}>
            <ul>
              {agentNodes.map(agent => (
                <SortableAgentNode key={agent.id} agent={agent} disabled={agentNodes.length < 2 || !!batchAgent}>
                  <AgentTreeNode
                    agent={agent}
                    actions={{
                      toggle: ({ id, isExpanded }) => (isExpanded ? collapseAgent(id) : expandAgent(id)),
                      reportMenuOpen: reportAgentMenuOpen,
                      createTask: node => createAgentTask(node, onShowCowork),
                      togglePinned: node => void toggleAgentPinned(node),
                      selectTasks({ id }) {
                        // The tasks must be in view to be chosen, so a collapsed agent is opened
                        // along with the selection.
                        expandAgent(id);
                        batch.start(id);
                      },
                      openSettings: ({ id }) => setSettingsAgentId(id),
                      requestDelete: setAgentToDelete,
                    }}
                  >
                    <TaskGroup agent={agent} state={state} actions={taskActions} batch={batch} />
                  </AgentTreeNode>
                </SortableAgentNode>
              ))}
            </ul>
          </SortableContext>
        </DndContext>
      </div>
      {batchAgent && <BatchBar batch={batch} selectable={batchAgent.tasks.map(({ id }) => toBatchItem(id))} />}
      {isCreatingAgent && (
        <AgentCreateModal
          source="my_agents_header"
          onClose={() => setIsCreatingAgent(false)}
          onSetUpModel={onSetUpModel}
        />
      )}
      {settingsAgentId && (
        <AgentSettingsPanel
          key={settingsAgentId}
          agentId={settingsAgentId}
          onClose={() => setSettingsAgentId(undefined)}
          onDelete={() => setAgentToDelete(agentNodes.find(({ id }) => id === settingsAgentId))}
          onSetUpModel={onSetUpModel}
        />
      )}
      {agentToDelete && (
        <DeleteAgentDialog
          agent={agentToDelete}
          onConfirm={async () => {
            // Closes the dialog before the wait, so that it cannot be confirmed twice.
            // agentToDelete keeps this render's value for the next line.
            setAgentToDelete(undefined);
            // The dialog may have been opened from the settings panel, which stays open if the
            // deletion does not succeed.
            if (await deleteAgent(agentToDelete)) setSettingsAgentId(undefined);
          }}
          onCancel={() => setAgentToDelete(undefined)}
        />
      )}
      {taskToDelete && (
        <ConfirmDialog
          title={t('taskDeleteTitle')}
          message={t('taskDeleteMessage', { title: taskToDelete.title })}
          confirmLabel={t('taskDelete')}
          isDangerous
          onConfirm={() => {
            // Clears the state only; the closure still holds the task for the call that follows.
            setTaskToDelete(undefined);
            void deleteTask(taskToDelete, state);
          }}
          onCancel={() => setTaskToDelete(undefined)}
        />
      )}
    </>
  );
}

function moveBetweenRows(event: KeyboardEvent<HTMLElement>): void {
  // Gives undefined for keys other than these two, which ends the function below.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const row = (event.target as Element).closest('[data-tree-row]');
  if (!step || !row) return;
  // Keeps the arrow key from scrolling the tree as well. Presses that start outside a row's marked
  // element have returned before this and keep their usual effect.
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-tree-row]')];
  // Rows come in document order, agents and tasks alike, so Down on an agent's last task leads to
  // the next agent. Past either end the index, such as -1, finds no element and the focus stays.
  rows[rows.indexOf(row as HTMLElement) + step]?.focus();
}

function useRedraw(everyMs: number): void {
  const [, setCount] = useState(0);
  useEffect(() => {
    // The number is never read: a changed state is what makes React render the calling component
    // again.
    const timer = setInterval(() => setCount(count => count + 1), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
}
