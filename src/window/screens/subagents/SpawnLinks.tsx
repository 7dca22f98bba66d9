import type { SubagentRun } from '@shared/cowork/subagents';
import { loadSubagentRuns, watchSubagentRuns } from '@window/services/cowork/subagents';
import { ArtifactSpecialTab } from '@window/state/artifact';
import { store, useAppSelector } from '@window/state/store';
import { subagentSlice } from '@window/state/subagentSlice';
import { createContext, useContext, useEffect } from 'react';
import { showSpecialTab } from '../artifacts';
import { SubagentTurnLinks } from './SubagentTurnLinks';

/** The session whose conversation links to its helpers. The conversation of a helper itself links to none. */
export const LinkedSession = createContext<string | undefined>(undefined);

/** The helper that a tool call has started. */
export function SpawnLink({ toolCallId, isAnswered }: { toolCallId?: string; isAnswered: boolean }) {
  const sessionId = useContext(LinkedSession);
  const run = useAppSelector(({ subagent }) => subagent.runs.find(({ id }) => id === toolCallId));
  useEffect(() => {
    if (sessionId && isAnswered && !run) void loadSubagentRuns(sessionId);
  }, [sessionId, isAnswered, run]);
  return sessionId && run ? <Links runs={[run]} /> : null;
}

/** For a turn whose beginning is not loaded: the helpers that were started there. */
export function EarlierSpawnLinks({ loadedFrom }: { loadedFrom: number }) {
  const sessionId = useContext(LinkedSession);
  const runs = useAppSelector(({ subagent }) => subagent.runs);
  if (!sessionId) return null;
  const isOfTurn = ({ createdAt, endedAt }: SubagentRun) =>
    createdAt < loadedFrom && (endedAt ?? Infinity) > loadedFrom;
  const ofTurn = runs.filter(isOfTurn);
  return ofTurn.length > 0 && <Links runs={ofTurn} />;
}

function Links({ runs }: { runs: readonly SubagentRun[] }) {
  useEffect(() => watchSubagentRuns(), []);
  return <SubagentTurnLinks subagents={runs} onSelectSubagent={handleSelectSubagent} />;
}

function handleSelectSubagent({ id, parentSessionId }: SubagentRun): void {
  store.dispatch(subagentSlice.actions.selectRun(id));
  showSpecialTab(parentSessionId, ArtifactSpecialTab.Subagents);
}
