import { isRecord } from '../json';
import { isValueOf } from '../valueOf';
import { CoworkGoalStatus } from './enums';
import type { CoworkGoal } from './records';
import { hasText } from './text';

export const isCoworkGoalStatus = (value: unknown): value is CoworkGoalStatus => isValueOf(CoworkGoalStatus, value);

/**
 * Keeps only known fields, in a fixed order, so that equal goals have equal JSON. Repeated updates are detected by
 * comparing it.
 */
export function normalizeCoworkGoal(value: unknown): CoworkGoal | null {
  if (!isRecord(value)) return null;
  const { id, objective, status, createdAt, updatedAt } = value;
  if (!hasText(id) || !hasText(objective) || !isCoworkGoalStatus(status)) return null;
  if (finite(createdAt) === undefined || finite(updatedAt) === undefined) return null;

  return withoutAbsent({
    id,
    objective,
    status,
    createdAt: createdAt as number,
    updatedAt: updatedAt as number,
    tokenStart: finite(value.tokenStart),
    tokenStartFresh: typeof value.tokenStartFresh === 'boolean' ? value.tokenStartFresh : undefined,
    tokensUsed: count(value.tokensUsed) ?? 0,
    tokenBudget: count(value.tokenBudget),
    continuationTurns: count(value.continuationTurns),
    lastStatusNote: hasText(value.lastStatusNote) ? value.lastStatusNote : undefined,
    pausedAt: finite(value.pausedAt),
    blockedAt: finite(value.blockedAt),
    completedAt: finite(value.completedAt),
    usageLimitedAt: finite(value.usageLimitedAt),
    budgetLimitedAt: finite(value.budgetLimitedAt),
  });
}

export function formatCoworkGoalTokenCount(value?: number): string {
  if (value === undefined || !Number.isFinite(value) || value <= 0) return '0';
  if (value < 1_000) return String(Math.round(value));
  if (value < 1_000_000) return inUnit(value, 1_000, 'k');
  return inUnit(value, 1_000_000, 'm');
}

export function formatCoworkGoalUsage(goal: CoworkGoal): string | undefined {
  const used = formatCoworkGoalTokenCount(goal.tokensUsed);
  if (goal.tokenBudget) return `${used}/${formatCoworkGoalTokenCount(goal.tokenBudget)}`;
  return goal.tokensUsed > 0 ? `${used} used` : undefined;
}

export function formatCoworkGoalElapsed(goal: CoworkGoal, now = Date.now()): string | undefined {
  if (goal.status !== CoworkGoalStatus.Active) return undefined;
  return formatCoworkGoalDurationMs(now - goal.createdAt);
}

export function formatCoworkGoalCompletionDuration(goal: CoworkGoal): string | undefined {
  if (goal.status !== CoworkGoalStatus.Complete) return undefined;
  return formatCoworkGoalDurationMs((goal.completedAt ?? goal.updatedAt) - goal.createdAt);
}

function formatCoworkGoalDurationMs(duration: number): string | undefined {
  const total = Math.floor(duration / 1_000);
  if (total < 1) return undefined;
  const hours = Math.floor(total / 3_600);
  const minutes = Math.floor((total % 3_600) / 60);
  if (hours > 0) return `${hours}h ${minutes}m`;
  if (minutes > 0) return `${minutes}m ${total % 60}s`;
  return `${total}s`;
}

/** Shows one decimal for values below 10, unless it is 0. */
function inUnit(value: number, unit: number, suffix: string): string {
  const amount = value < unit * 10 ? Math.round((value * 10) / unit) / 10 : Math.round(value / unit);
  return `${amount}${suffix}`;
}

const finite = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined);

function count(value: unknown): number | undefined {
  const number = finite(value);
  return number === undefined ? undefined : Math.max(0, Math.floor(number));
}

function withoutAbsent<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
}
