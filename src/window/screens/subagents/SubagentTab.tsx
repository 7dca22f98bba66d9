/*
 * Connects the panel to the store. The selection is kept there and not in the component, so it
 * outlasts the tab and can be set from elsewhere, such as a link in the conversation.
 */
import { watchSubagentRuns } from '@window/services/cowork/subagents';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { subagentSlice } from '@window/state/subagentSlice';
import { useEffect } from 'react';
import { SubagentPanelContent } from './SubagentPanelContent';

const { selectRun } = subagentSlice.actions;

/** The helpers of the open session, in the panel beside the conversation. */
export function SubagentTab() {
  const dispatch = useAppDispatch();
  const { runs, isLoading, selectedRunId } = useAppSelector(({ subagent }) => subagent);
  // The effect returns what `watchSubagentRuns` returns, so the watching stops when the tab is
  // unmounted.
  useEffect(() => watchSubagentRuns(), []);
  return (
    <SubagentPanelContent
      subagents={runs}
      loading={isLoading}
      selectedSubagent={runs.find(({ id }) => id === selectedRunId)}
      onBackToList={() => dispatch(selectRun(null))}
      onSelectSubagent={({ id }) => dispatch(selectRun(id))}
    />
  );
}
