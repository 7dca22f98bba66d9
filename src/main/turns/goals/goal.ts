import { normalizeCoworkGoal } from '@shared/cowork/goal';
import type { CoworkGoal, CoworkSession } from '@shared/cowork/records';
import type { AnswerOf } from '@shared/runtime';
import { SESSION_PATCH_TIMEOUT_MS } from '../model/modelSync';
import { conversationKey, rememberSessionKey } from '../sessions/sessionKeys';
import { emit, memoryOf, type Turns } from '../turns';
import type { OpenClawGoalCommand } from './command';

/** Sends the command to the runtime, which keeps the goal, and shows what has become of it. */
export async function changeGoal(
  turns: Turns,
  session: CoworkSession,
  { action, text }: OpenClawGoalCommand,
): Promise<CoworkGoal | null> {
  const key = conversationKey(turns, session);
  rememberSessionKey(turns, session.id, key);
  const answer = await turns.link
    .requireGatewayClient()
    .request<AnswerOf<'sessions.goal'>>(
      'sessions.goal',
      { key, action, text },
      { timeoutMs: SESSION_PATCH_TIMEOUT_MS },
    );
  const goal = normalizeCoworkGoal(answer?.goal);
  emitGoalUpdateIfChanged(turns, session.id, goal);
  return goal;
}

/** Takes over the goal of a row of `sessions.list`. A row without the field says nothing of it. */
export function syncGoalFromSessionRow(turns: Turns, sessionId: string, row: Record<string, unknown>): void {
  if (Object.hasOwn(row, 'goal')) emitGoalUpdateIfChanged(turns, sessionId, normalizeCoworkGoal(row.goal));
}

function emitGoalUpdateIfChanged(turns: Turns, sessionId: string, goal: CoworkGoal | null): void {
  const memory = memoryOf(turns, sessionId);
  const snapshot = goal ? JSON.stringify(goal) : '';
  if (snapshot === memory.goalSnapshot) return;
  memory.goalSnapshot = snapshot;
  try {
    turns.store.updateSession(sessionId, { goal }, { touchUpdatedAt: false });
  } catch (error) {
    console.warn(
      `[OpenClawRuntime] failed to persist goal display cache for session ${sessionId}; continuing with streamed update.`,
      error,
    );
  }
  emit(turns.events, 'goalUpdate', sessionId, goal);
}
