/*
 * Keeps the quick actions and the selected action and prompt. Selections are ids, not copies, so
 * they have to be looked up in `actions`, and a new list leaves them as they are.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface QuickActionPrompt {
  id: string;
  label: string;
  description: string;
  prompt: string;
}

export interface QuickAction {
  id: string;
  label: string;
  icon: string;
  color: string;
  /** The skill that serves the action. */
  skillMapping: string;
  prompts: QuickActionPrompt[];
}

export interface QuickActionState {
  actions: QuickAction[];
  selectedActionId: string | null;
  selectedPromptId: string | null;
  isLoading: boolean;
}

const initialState: QuickActionState = {
  actions: [],
  selectedActionId: null,
  selectedPromptId: null,
  isLoading: false,
};

export const quickActionSlice = createSlice({
  name: 'quickAction',
  initialState,
  reducers: {
    setActions(state, { payload }: PayloadAction<QuickAction[]>) {
      state.actions = payload;
    },
    selectAction(state, { payload }: PayloadAction<string | null>) {
      state.selectedActionId = payload;
      // A prompt belongs to its action, so the id chosen under the previous one must not linger.
      // Selecting the same action again clears it too.
      state.selectedPromptId = null;
    },
    // Dispatch this after `selectAction`, which would otherwise clear the prompt again.
    selectPrompt(state, { payload }: PayloadAction<string | null>) {
      state.selectedPromptId = payload;
    },
    setLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    clearSelection(state) {
      state.selectedActionId = null;
      state.selectedPromptId = null;
    },
  },
});
