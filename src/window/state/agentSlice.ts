/*
 * Holds the agents as the lists show them, the id of the current one and a loading flag in a Redux
 * Toolkit slice. The reducers assign to Immer drafts, so the previous state object stays
 * unchanged. They don't compare the current id with the list, so a change to one leaves the other
 * as it is.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { AgentId } from '@shared/agents/constants';
import type { CoworkAgent } from '@shared/cowork/records';

/** An agent as the lists show it. */
export type AgentSummary = Pick<
  CoworkAgent,
  | 'id'
  | 'name'
  | 'description'
  | 'icon'
  | 'model'
  | 'workingDirectory'
  | 'enabled'
  | 'pinned'
  | 'pinOrder'
  | 'sortOrder'
  | 'isDefault'
  | 'source'
  | 'skillIds'
  | 'subagentAllowAgentIds'
>;

export interface AgentState {
  agents: AgentSummary[];
  currentAgentId: string;
  isLoading: boolean;
}

const initialState: AgentState = { agents: [], currentAgentId: AgentId.Main, isLoading: false };

export const agentSlice = createSlice({
  name: 'agent',
  initialState,
  reducers: {
    setAgents(state, { payload }: PayloadAction<AgentSummary[]>) {
      state.agents = payload;
    },
    addAgent(state, { payload }: PayloadAction<AgentSummary>) {
      state.agents.push(payload);
    },
    updateAgent(state, { payload }: PayloadAction<{ id: string; updates: Partial<AgentSummary> }>) {
      const agent = state.agents.find(({ id }) => id === payload.id);
      // An unknown id changes nothing. Fields missing from the updates keep their value, but one
      // present as undefined overwrites it.
      if (agent) Object.assign(agent, payload.updates);
    },
    removeAgent(state, { payload }: PayloadAction<string>) {
      state.agents = state.agents.filter(agent => agent.id !== payload);
    },
    setLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    setCurrentAgentId(state, { payload }: PayloadAction<string>) {
      state.currentAgentId = payload;
    },
  },
});
