import { loadSubagentRuns } from '@window/services/cowork/subagents';
import { CoworkUiEvent, onWindowEvent } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { subagentSlice } from '@window/state/subagentSlice';
import { useEffect } from 'react';

/** Knows the helpers of the open conversation: they are loaded with it, and at each turn's end. */
export function useSubagents(sessionId: string, isStreaming: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of a turn is the end of its helpers
  useEffect(() => void loadSubagentRuns(sessionId), [sessionId, isStreaming]);
  useEffect(
    () =>
      onWindowEvent(CoworkUiEvent.SelectSubagent, id => {
        store.dispatch(subagentSlice.actions.selectRun(id));
      }),
    [],
  );
}
