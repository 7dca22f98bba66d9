import { store } from '@window/state/store';
import { subagentSlice } from '@window/state/subagentSlice';
import { answerOf, coworkBridge } from './bridge';

const SUBAGENT_DETAIL_POLL_INTERVAL_MS = 2_000;

const { openSession, setLoading, setRuns } = subagentSlice.actions;
const openSessionId = () => store.getState().subagent.sessionId;

/** Loads the helpers of a session. What comes after another session was opened is dropped. */
export async function loadSubagentRuns(sessionId: string): Promise<void> {
  if (openSessionId() !== sessionId) {
    store.dispatch(openSession(sessionId));
    store.dispatch(setLoading(true));
  }
  const answer = await answerOf(coworkBridge().listSubagentSessions?.(sessionId));
  if (openSessionId() !== sessionId) return;
  // After a failure the earlier list stays, and with it the helper that the user is reading.
  if (answer?.success) store.dispatch(setRuns(answer.runs.map(run => ({ ...run, parentSessionId: sessionId }))));
  store.dispatch(setLoading(false));
}

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

/**
 * Keeps the list fresh while one of the helpers works, and calls the listener after each look. Returns a function that
 * ends this. All watchers share one timer.
 */
export function watchSubagentRuns(listener = () => {}): () => void {
  const own = () => listener();
  listeners.add(own);
  timer ??= setInterval(look, SUBAGENT_DETAIL_POLL_INTERVAL_MS);
  return () => {
    listeners.delete(own);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

async function look(): Promise<void> {
  const { sessionId, runs } = store.getState().subagent;
  if (!sessionId || !runs.some(({ status }) => status === 'running')) return;
  await loadSubagentRuns(sessionId);
  for (const listener of [...listeners]) listener();
}
