/*
 * Keeps the state of a batch deletion: the agent whose tasks are on offer, the chosen keys and
 * whether the confirmation is open. A selection begins with start, changes through select and
 * toggle, and reaches the dialog through confirm; cancel returns to the selection, and
 * deleteSelected ends it on success. Those last two need the selectable items from the caller,
 * because only keys are stored here.
 */
import { coworkService } from '@window/services/cowork';
import { useEffect, useState } from 'react';
import { getAgentType, reportSidebarAction, resultOf } from '../analytics';

export const AgentSidebarBatchItemKind = { Session: 'session' } as const;

export interface AgentSidebarBatchItem {
  key: string;
  kind: typeof AgentSidebarBatchItemKind.Session;
  sessionId: string;
}

export const toBatchItem = (sessionId: string): AgentSidebarBatchItem => ({
  key: `session:${sessionId}`,
  kind: AgentSidebarBatchItemKind.Session,
  sessionId,
});

/** Several tasks of one agent, chosen to be deleted together. */
export function useBatchSelection(onDeleted: (sessionIds: string[]) => void) {
  const [batchAgentId, setBatchAgentId] = useState<string>();
  const [selectedKeys, setSelectedKeys] = useState<readonly string[]>([]);
  const [isConfirming, setIsConfirming] = useState(false);

  // Without an agent id this ends the selection, since an undefined batchAgentId means that none
  // is running. Old keys are dropped either way.
  const start = (agentId?: string) => {
    setBatchAgentId(agentId);
    setSelectedKeys([]);
    setIsConfirming(false);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: begins and ends with the selection
  useEffect(() => {
    if (!batchAgentId) return;
    const leaveByEscape = (event: KeyboardEvent) => {
      // An Escape that something else has already handled with preventDefault leaves the selection
      // as it is.
      if (event.key === 'Escape' && !event.defaultPrevented) start();
    };
    document.addEventListener('keydown', leaveByEscape);
    return () => document.removeEventListener('keydown', leaveByEscape);
  }, [batchAgentId]);

  const countsOf = (selectable: readonly AgentSidebarBatchItem[]) => {
    // Keys of tasks that are no longer on offer stay in the state but are neither counted nor
    // deleted.
    const selected = selectable.filter(({ key }) => selectedKeys.includes(key));
    const fields = {
      source: 'home_agent_sidebar',
      agentType: getAgentType(batchAgentId ?? ''),
      selectedCount: selected.length,
      selectedSessionCount: selected.length,
      selectedSubagentCount: 0,
      selectableCount: selectable.length,
    } as const;
    return { selected, fields };
  };

  return {
    batchAgentId,
    selectedKeys,
    isConfirming,
    start,
    // Wrapped because it serves as a click handler: start itself would take the click event for an
    // agent id.
    leave: () => start(),
    select: setSelectedKeys,
    toggle: (key: string) =>
      setSelectedKeys(keys => (keys.includes(key) ? keys.filter(each => each !== key) : [...keys, key])),
    confirm: () => setIsConfirming(true),

    cancel(selectable: readonly AgentSidebarBatchItem[]): void {
      const { selected, fields } = countsOf(selectable);
      const isSelectAllChecked = selected.length === selectable.length;
      reportSidebarAction('batch_delete_cancel', { ...fields, isSelectAllChecked });
      setIsConfirming(false);
    },

    async deleteSelected(selectable: readonly AgentSidebarBatchItem[]): Promise<void> {
      const { selected, fields } = countsOf(selectable);
      if (selected.length === 0) return;
      reportSidebarAction('batch_delete_submit', fields);
      setIsConfirming(false);
      const sessionIds = selected.map(({ sessionId }) => sessionId);
      const isDeleted = await coworkService.deleteSessions(sessionIds);
      const outcome = isDeleted ? 'batch_delete_success' : 'batch_delete_failed';
      reportSidebarAction(outcome, { ...fields, result: resultOf(isDeleted) });
      // After a failure the agent and the keys remain, so the user can try again without choosing
      // anew.
      if (!isDeleted) return;
      onDeleted(sessionIds);
      start();
    },
  };
}

export type BatchSelection = ReturnType<typeof useBatchSelection>;
