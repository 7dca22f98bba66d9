import { coworkService } from '@window/services/cowork';
import { getTaskActionParams, reportSidebarAction, resultOf } from '../analytics';
import type { AgentSidebarTaskNode } from './state/taskNode';
import type { AgentSidebarState } from './state/useAgentSidebarState';

type Previews = Pick<AgentSidebarState, 'patchTaskPreview' | 'removeTaskPreviews'>;

/** The previews keep their time, so that a task whose pin or title changed keeps its place. */
const KEEP_PLACE = { preserveUpdatedAt: true };

export async function renameTask(task: AgentSidebarTaskNode, title: string, previews: Previews): Promise<void> {
  const isRenamed = await coworkService.renameSession(task.id, title);
  reportSidebarAction('task_rename_submit', { ...getTaskActionParams(task), result: resultOf(isRenamed) });
  if (isRenamed) previews.patchTaskPreview(task.id, { title: title.trim() }, KEEP_PLACE);
}

export async function toggleTaskPinned(task: AgentSidebarTaskNode, previews: Previews): Promise<void> {
  const targetPinned = !task.pinned;
  const { success, pinOrder } = await coworkService.setSessionPinned(task.id, targetPinned);
  reportSidebarAction('task_pin_toggle', { ...getTaskActionParams(task), result: resultOf(success), targetPinned });
  if (!success) return;
  const changes = { pinned: targetPinned, pinOrder: targetPinned ? pinOrder : null };
  previews.patchTaskPreview(task.id, changes, KEEP_PLACE);
}

export async function deleteTask(task: AgentSidebarTaskNode, previews: Previews): Promise<void> {
  const isDeleted = await coworkService.deleteSession(task.id);
  reportSidebarAction(isDeleted ? 'task_delete_success' : 'task_delete_failed', {
    ...getTaskActionParams(task),
    result: resultOf(isDeleted),
  });
  if (isDeleted) previews.removeTaskPreviews([task.id]);
}
