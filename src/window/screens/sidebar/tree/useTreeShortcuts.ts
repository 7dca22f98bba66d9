/*
 * Connects the window's shortcut events to the agent tree. The listeners are registered once on
 * mount and read the latest state and callback from a ref that each render refreshes. They switch
 * to a neighbouring agent, unfold the current agent's tasks, or open one of its tasks by number.
 */
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import {
  CoworkShortcutDirection,
  CoworkUiEvent,
  onWindowEvent,
  raiseWindowEvent,
  showToast,
} from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { useEffect, useRef } from 'react';
import { switchToAgent } from '../../agents';
import { handleSelectSession } from '../selectSession';
import type { AgentSidebarState } from './state/useAgentSidebarState';

/**
 * Returns the neighbour in display order, wrapping around. An unlisted agent lies between the last and the first one.
 */
export function neighbourOf(ids: readonly string[], currentId: string, direction: CoworkShortcutDirection) {
  const index = ids.indexOf(currentId);
  // An unlisted agent has index -1, so the next one is at 0 and the previous one is the last. Of
  // three agents, the last leads on to (2 + 1) % 3 = 0. An empty list gives undefined either way.
  if (direction === CoworkShortcutDirection.Next) return ids[(index + 1) % ids.length];
  return ids.at(index < 0 ? -1 : index - 1);
}

/**
 * A function, not a value, because the current agent can change between two shortcuts.
 */
const currentAgentId = () => store.getState().agent.currentAgentId;
const leaveSubagent = () => raiseWindowEvent(CoworkUiEvent.SelectSubagent, null);

/** Carries out the shortcuts that concern agents and their tasks, with the nodes as they are then. */
export function useTreeShortcuts(state: AgentSidebarState, onShowCowork: () => void): void {
  const latest = useRef({ state, onShowCowork });
  latest.current = { state, onShowCowork };

  useEffect(() => {
    const switchAgent = async ({ direction }: { direction?: CoworkShortcutDirection } = {}) => {
      const { state, onShowCowork } = latest.current;
      const ids = state.agentNodes.map(({ id }) => id);
      // Stays undefined without a direction or without agents, and the shortcut then does nothing.
      const target = direction && neighbourOf(ids, currentAgentId(), direction);
      if (!target) return;
      await switchToAgent(target);
      state.expandAgent(target);
      onShowCowork();
      leaveSubagent();
    };

    const showCurrentTasks = () => {
      const { state, onShowCowork } = latest.current;
      void state.expandTasks(currentAgentId());
      onShowCowork();
    };

    const openTaskSlot = async ({ slot }: { slot: number }) => {
      // Slots count from 1.
      if (!Number.isInteger(slot) || slot < 1) return;
      const { state, onShowCowork } = latest.current;
      void state.expandTasks(currentAgentId());
      // Asks the service instead of the tree, whose tasks may not be loaded yet. Slot 3 requests
      // the first 3 tasks and takes the one at index 2. With fewer tasks, or after a failed
      // request, there is no session and the user is told so.
      const answer = await coworkService.listSessionsForAgentPreview(currentAgentId(), slot, 0);
      const session = answer.success ? answer.sessions[slot - 1] : undefined;
      if (!session) {
        showToast(t('shortcutAgentTaskSlotUnavailable', { slot }));
        return;
      }
      leaveSubagent();
      await handleSelectSession(session, onShowCowork);
    };

    const cleanups = [
      onWindowEvent(CoworkUiEvent.ShortcutSwitchAgent, switchAgent),
      onWindowEvent(CoworkUiEvent.ShortcutShowCurrentAgentTasks, showCurrentTasks),
      onWindowEvent(CoworkUiEvent.ShortcutOpenAgentTaskSlot, openTaskSlot),
    ];
    return () => {
      for (const cleanup of cleanups) cleanup();
    };
  }, []);
}
