import { randomUUID } from 'node:crypto';
import type { CoworkGoal } from '@shared/cowork/records';
import type { OpenClawGoalAction } from '@shared/runtime';

/** How often a run may continue because its goal is not reached. */
export const MAX_CONTINUATIONS = 10;

export const goOnWith = ({ objective }: CoworkGoal) =>
  `This goal is not reached yet: ${objective}\n\nGo on with the next step. Call the goal tool when it is complete, or when you are blocked and need the user.`;

/** Returns the goal after an action, or undefined if it is removed. */
export function changeGoal(
  goal: CoworkGoal | undefined,
  action: OpenClawGoalAction,
  text: string,
  now: number,
): CoworkGoal | undefined {
  if (action === 'status') return goal;
  if (action === 'start' || action === 'create' || action === 'set') {
    if (!text.trim()) throw new Error('text must name the objective');
    // "set" keeps the goal and only changes its objective.
    const old = action === 'set' ? goal : undefined;
    return {
      id: old?.id ?? randomUUID(),
      objective: text.trim(),
      status: 'active',
      createdAt: old?.createdAt ?? now,
      updatedAt: now,
      tokensUsed: old?.tokensUsed ?? 0,
    };
  }
  if (!goal) throw new Error('no goal is set');

  const note = text.trim() ? { lastStatusNote: text.trim() } : {};
  const changed = { ...goal, ...note, updatedAt: now };
  switch (action) {
    case 'pause':
      return { ...changed, status: 'paused', pausedAt: now };
    case 'resume':
      return { ...changed, status: 'active' };
    case 'complete':
    case 'done':
      return { ...changed, status: 'complete', completedAt: now };
    case 'block':
    case 'blocked':
      return { ...changed, status: 'blocked', blockedAt: now };
    case 'clear':
      return undefined;
  }
}
