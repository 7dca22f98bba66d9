/*
 * Carries out what a user does with a single task in the sidebar. Renaming, pinning and deleting
 * ask the service first, report the outcome either way, and touch the loaded previews only on
 * success, so a failure needs no undoing. Sharing opens the task before it asks for the menu.
 */
import { coworkService } from '@window/services/cowork';
import { CoworkUiEvent, raiseWindowEvent } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { getTaskActionParams, reportSidebarAction, resultOf } from '../analytics';
import { handleSelectSession } from '../selectSession';
import type { AgentSidebarTaskNode } from './state/taskNode';
import type { AgentSidebarState } from './state/useAgentSidebarState';

type Previews = Pick<AgentSidebarState, 'patchTaskPreview' | 'removeTaskPreviews'>;

/** Keeps the task's time, so renaming or pinning does not move it in the list. */
const KEEP_PLACE = { preserveUpdatedAt: true };

export async function renameTask(task: AgentSidebarTaskNode, title: string, previews: Previews): Promise<void> {
  const isRenamed = await coworkService.renameSession(task.id, title);
  reportSidebarAction('task_rename_submit', { ...getTaskActionParams(task), result: resultOf(isRenamed) });
  if (isRenamed) previews.patchTaskPreview(task.id, { title: title.trim() }, KEEP_PLACE);
}

export async function toggleTaskPinned(task: AgentSidebarTaskNode, previews: Previews): Promise<void> {
  // Fixed before the request, so the service, the report and the preview all get the same value.
  const targetPinned = !task.pinned;
  const { success, pinOrder } = await coworkService.setSessionPinned(task.id, targetPinned);
  reportSidebarAction('task_pin_toggle', { ...getTaskActionParams(task), result: resultOf(success), targetPinned });
  if (!success) return;
  // An unpinned task has no place among the pinned ones, so its order is cleared whatever the
  // answer holds.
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

/** Opens the task, and the menu with its exports. */
export async function shareTask(task: AgentSidebarTaskNode, onShowCowork: () => void): Promise<void> {
  reportSidebarAction('task_share_open', getTaskActionParams(task));
  await handleSelectSession(task, onShowCowork);
  // Another task may be open by now, or this one may not have opened. The menu would then concern
  // the wrong task.
  if (store.getState().cowork.currentSession?.id !== task.id) return;
  // The timer raises the event only after the code running now has finished.
  setTimeout(() => raiseWindowEvent(CoworkUiEvent.OpenShareOptions, { sessionId: task.id }));
}
