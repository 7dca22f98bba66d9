import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { SubagentRun } from '@shared/cowork/subagents';
import { isSameJson } from '@shared/json';

/** The helpers of the open session. */
export interface SubagentState {
  sessionId: string | null;
  runs: SubagentRun[];
  isLoading: boolean;
  /** The one that the panel shows, in place of their list. */
  selectedRunId: string | null;
}

const initialState: SubagentState = { sessionId: null, runs: [], isLoading: false, selectedRunId: null };

export const subagentSlice = createSlice({
  name: 'subagent',
  initialState,
  reducers: {
    openSession: (_, { payload }: PayloadAction<string>) => ({ ...initialState, sessionId: payload }),
    setLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    /** The same runs stay the same records, so that nothing is drawn anew. */
    setRuns(state, { payload }: PayloadAction<SubagentRun[]>) {
      if (!isSameJson(state.runs, payload)) state.runs = payload;
    },
    selectRun(state, { payload }: PayloadAction<string | null>) {
      state.selectedRunId = payload;
    },
  },
});
