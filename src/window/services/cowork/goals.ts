/*
 * Handles "/goal" commands in two independent ways. One runs the command through the bridge, shows
 * the session as running while it waits for an action that starts work, and stores the goal from
 * the answer or undoes the display on failure. The other predicts the resulting goal from the
 * command text and the current goal alone, without touching the store. Both treat action words
 * without regard to case. A separate helper turns a goal's time and tokens into short texts.
 */
import { CoworkGoalStatus, CoworkSessionStatus } from '@shared/cowork/enums';
import {
  formatCoworkGoalCompletionDuration,
  formatCoworkGoalElapsed,
  formatCoworkGoalTokenCount,
} from '@shared/cowork/goal';
import type { CoworkGoal } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { showErrorToast } from '../windowEvents';
import { coworkBridge } from './bridge';
import { logDiagnostic } from './diagnostics';
import { notifyOpenClawStatus } from './engine';
import { refusedText } from './sending';
import { coworkActions, getSessionStatus, setCurrentSessionStreaming, setSessionStatus } from './sessionState';

/** After these the agent sets to work. */
const WORKING_ACTIONS = ['start', 'create', 'set', 'resume'];
/**
 * These need an objective. Resume also sets the agent to work, but keeps the objective it has.
 */
const SETTING_ACTIONS = ['start', 'set', 'create'];
/**
 * A first word that is not in this list is read as the beginning of an objective.
 */
const ACTIONS = [...WORKING_ACTIONS, 'pause', 'complete', 'done', 'block', 'blocked', 'clear', 'status'];
/**
 * Group 1 is the first word and group 2 the rest, which may span lines. After "/goal" there must
 * be white space or the end, so "/goals" does not match.
 */
const GOAL_COMMAND_RE = /^\/goal(?:\s+(\S+))?(?:\s+(.*))?$/is;

export const isGoalCommand = (text: string) => GOAL_COMMAND_RE.test(text.trim());

/** Runs a "/goal" command. Returns true when the session's goal is the one that came of it. */
export async function runGoalCommand({ sessionId, command }: { sessionId: string; command: string }): Promise<boolean> {
  const { runGoalCommand: run } = coworkBridge();
  if (!run) {
    console.error('Cowork goal command API not available');
    return false;
  }
  const text = command.trim();
  const action = text.split(/\s+/)[1] ?? 'status';
  const mayWork = WORKING_ACTIONS.includes(action.toLowerCase());
  logDiagnostic('debug', `running goal command for session ${sessionId}, action ${action}`);
  // Read before the status is overwritten below, so that a failure can put it back.
  const before = getSessionStatus(sessionId);
  if (mayWork) {
    setCurrentSessionStreaming(sessionId, true, 'goal_command_requested');
    setSessionStatus(sessionId, CoworkSessionStatus.Running);
  }
  const answer = await run({ sessionId, command: text });
  if (answer?.success) {
    // An answer without a goal, as after a removal, clears the stored one.
    store.dispatch(coworkActions.updateSessionGoal({ sessionId, goal: answer.goal ?? null }));
    return true;
  }
  // A session that was already running keeps its status, since the failed command did not start
  // that turn.
  if (mayWork && before !== CoworkSessionStatus.Running) {
    setCurrentSessionStreaming(sessionId, false, 'goal_command_failed');
    if (before) setSessionStatus(sessionId, before);
  }
  if (answer?.engineStatus) notifyOpenClawStatus(answer.engineStatus);
  const error = answer?.error || 'Failed to run goal command';
  showErrorToast(refusedText({ ...answer, error }));
  console.error('[CoworkGoal] goal command failed:', error);
  return false;
}

/** Returns the action in lower case, "start" for any other word, and null if there is nothing to do. */
export function normalizeGoalAction(word: string | undefined, text: string): string | null {
  // Examples: "SET" gives "set", "write" with the text "write a report" gives "start", and no word
  // with an empty text gives null.
  const action = word?.toLowerCase();
  if (action && ACTIONS.includes(action)) return action;
  return text.trim() ? 'start' : null;
}

/** Returns the goal that a command will lead to: null if it removes the goal, undefined if nothing can be said. */
export function applyOptimisticGoalCommand(
  command: string,
  current: CoworkGoal | null,
  sessionId: string,
  now = Date.now(),
): CoworkGoal | null | undefined {
  // Text that is no goal command leaves match undefined, which ends in an undefined result below.
  const [match, word, rest = ''] = GOAL_COMMAND_RE.exec(command.trim()) ?? [];
  const isAction = word !== undefined && ACTIONS.includes(word.toLowerCase());
  // A first word that is no action belongs to the objective and is put back: "write" and "a
  // report" become "write a report".
  const text = isAction ? rest : [word, rest].filter(Boolean).join(' ');
  const action = match === undefined ? null : normalizeGoalAction(word, text);
  if (!action || action === 'status') return undefined;
  if (action === 'clear') return null;
  if (SETTING_ACTIONS.includes(action)) {
    const objective = text.trim();
    if (!objective) return undefined;
    // A new objective keeps the identity and the costs of the current goal. With a goal created at
    // 1 that used 5 tokens, a command at 9 keeps both numbers and sets only updatedAt to 9.
    // Without a goal, the id is made from the session and the time, and the count starts at 0.
    return {
      id: current?.id ?? `optimistic-goal-${sessionId}-${now}`,
      objective,
      status: CoworkGoalStatus.Active,
      createdAt: current?.createdAt ?? now,
      updatedAt: now,
      tokensUsed: current?.tokensUsed ?? 0,
      ...(current?.tokenBudget !== undefined && { tokenBudget: current.tokenBudget }),
    };
  }
  // The remaining actions change an existing goal, so without one there is nothing to predict.
  if (!current) return undefined;
  const changed = { ...current, updatedAt: now };
  switch (action) {
    case 'pause':
      return { ...changed, status: CoworkGoalStatus.Paused, pausedAt: now };
    case 'resume':
      return { ...changed, status: CoworkGoalStatus.Active };
    case 'complete':
    case 'done':
      return { ...changed, status: CoworkGoalStatus.Complete, completedAt: now };
    // Only "block" and "blocked" get here. An action newly added to ACTIONS would land here too,
    // unless it gets a case of its own.
    default:
      return { ...changed, status: CoworkGoalStatus.Blocked, blockedAt: now };
  }
}

/** How long the goal has taken so far or until its end, and how many tokens. */
export function describeGoalCost(goal: CoworkGoal): string[] {
  const { tokensUsed, tokenBudget } = goal;
  // The completion duration is used only when there is no elapsed time to show.
  const time = formatCoworkGoalElapsed(goal) ?? formatCoworkGoalCompletionDuration(goal);
  // With a budget the text has the form used/budget, without one just the used count. A budget of
  // 0 counts as none.
  const counts = [tokensUsed, ...(tokenBudget ? [tokenBudget] : [])].map(formatCoworkGoalTokenCount).join('/');
  // Parts without a value are left out, so a goal with no time, tokens or budget gives an empty
  // list.
  return [...(time ? [time] : []), ...(tokensUsed || tokenBudget ? [`${counts} tokens`] : [])];
}
