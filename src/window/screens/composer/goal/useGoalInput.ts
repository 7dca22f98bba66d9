import { CoworkCollaborationMode, coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { useState } from 'react';
import { readDraft } from '../draft/draft';
import { togglePlanMode } from '../draft/planMode';
import { log, reportPromptControl } from '../reports';

/** Whether the composer's text becomes the goal of the task. */
export function useGoalInput(draftKey: string) {
  const [returnDraft, setReturnDraft] = useState<string>();
  return {
    isActive: returnDraft !== undefined,

    open() {
      const { text, mode } = readDraft(draftKey);
      if (mode === CoworkCollaborationMode.Plan) {
        log('debug', `plan mode disabled because goal input mode was enabled for draft ${draftKey}`);
        togglePlanMode(draftKey);
      }
      setReturnDraft(text);
      reportPromptControl('goal_mode_open', { entry: 'prompt_tools_menu', hasGoal: false, mode: 'start' });
    },

    /** Leaves the mode and brings back the text from before. */
    close() {
      if (returnDraft === undefined) return;
      store.dispatch(coworkSlice.actions.setDraftPrompt({ sessionId: draftKey, draft: returnDraft }));
      setReturnDraft(undefined);
    },

    /** The text was sent as a goal. */
    finish: () => setReturnDraft(undefined),
  };
}

export type GoalInput = ReturnType<typeof useGoalInput>;
