import { endingOf } from '@main/sync';
import { CoworkMessageType } from '@shared/cowork/enums';
import { isSubagentSessionKey } from '@shared/cowork/sessionKeys';
import { hasText, trimmedText } from '@shared/cowork/text';
import { RunStatus, RuntimeTool } from '@shared/runtime';
import { addRow } from '../messages/rows';
import { resolveSessionIdBySessionKey } from '../sessions/sessionKeys';
import { memoryOf, type Turns } from '../turns';
import { AgentLifecyclePhase, phaseOf } from './lifecyclePhase';

type Payload = Record<string, unknown>;

const TERMINAL_STATES = ['final', 'aborted', 'error'];

/** Passes an event of a helper to the tracker. Returns true if nothing else needs the event. */
export function followHelper(turns: Turns, event: string, payload: Payload): boolean {
  const sessionKey = trimmedText(payload.sessionKey);
  if (!isSubagentSessionKey(sessionKey)) return false;
  if (event === 'chat' && TERMINAL_STATES.includes(String(payload.state))) {
    turns.subagents.tryMarkTerminalFromSessionKey(sessionKey, payload.state === 'final' ? 'done' : 'error');
    if (isKeptFromSession(turns, sessionKey)) return true;
    return finishUnheardHelper(turns, sessionKey, payload);
  }
  if (event === 'agent' && phaseOf(payload) === AgentLifecyclePhase.Start) {
    turns.subagents.onHelperBegins(sessionKey);
    // The agent may continue a helper that the user has stopped.
    const sessionId = turns.subagents.childSessionOf(sessionKey);
    if (sessionId) Object.assign(memoryOf(turns, sessionId), { manuallyStopped: false, stoppedAt: undefined });
  }
  return isKeptFromSession(turns, sessionKey);
}

/** Returns true if the helper has no session, or if the user is talking to its agent there. */
function isKeptFromSession(turns: Turns, sessionKey: string): boolean {
  if (turns.subagents.keepsEvents(sessionKey)) return true;
  const turn = turns.activeTurns.get(turns.subagents.childSessionOf(sessionKey) ?? '');
  return turn !== undefined && turn.sessionKey !== sessionKey;
}

/** Ends the session of a helper if no turn handles its last event. */
function finishUnheardHelper(turns: Turns, sessionKey: string, payload: Payload): boolean {
  const sessionId = resolveSessionIdBySessionKey(turns, sessionKey);
  const isHeard = sessionId && turns.activeTurns.has(sessionId);
  if (isHeard || turns.closedRuns.isRecentlyClosedRunId(trimmedText(payload.runId))) return false;
  turns.childSessions.finalizePassive(sessionKey, endingOf(payload.state, payload.stopReason));
  return true;
}

interface HelperCall {
  toolCallId: string;
  name: string;
  args: Payload;
}

export function helperCallBegins(turns: Turns, sessionId: string, { toolCallId, name, args }: HelperCall): void {
  if (name === RuntimeTool.SessionsSpawn) turns.subagents.onToolStart(toolCallId, args, sessionId);
}

export function helperCallEnds(turns: Turns, { toolCallId, name, args }: HelperCall, text: string): void {
  if (name === RuntimeTool.SessionsSpawn) turns.subagents.onSpawnResult(toolCallId, text);
  const { sessionKey, message } = args;
  if (name !== RuntimeTool.SessionsResume || !hasText(sessionKey) || !hasText(message)) return;
  // The runtime only reports the helper's answers, so store the message here.
  const child = turns.subagents.childSessionOf(sessionKey);
  if (child && turns.store.getSession(child, 0)) addRow(turns, child, CoworkMessageType.User, message);
}

interface ListedSession {
  key?: string;
  hasActiveRun?: boolean;
  status?: string;
}

/** Looks for helpers that ended while the link was down. */
export async function lookForHelpers(turns: Turns): Promise<void> {
  const client = turns.link.getGatewayClient();
  for (const sessionKey of turns.subagents.runningKeys) {
    const answer = await client
      ?.request<{ sessions?: ListedSession[] }>('sessions.list', { search: sessionKey, limit: 1 })
      .catch(error => console.warn('[SubagentTracker] a helper could not be looked for after a lost link:', error));
    const row = answer?.sessions?.find(({ key }) => key === sessionKey);
    if (!answer || row?.hasActiveRun) continue;
    const isDone = row?.status === RunStatus.Done;
    followHelper(turns, 'chat', { sessionKey, state: isDone ? 'final' : 'error' });
  }
}
