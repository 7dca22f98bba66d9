import { randomUUID } from 'node:crypto';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { extractGatewayMessageText } from '@main/sync';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import { getPlanModeBlockedToolReason } from '@shared/cowork/planMode/toolGate';
import { trimmedText } from '@shared/cowork/text';
import type { AnswerOf, ChatSendParams } from '@shared/runtime';
import { assertOpenClawChatSendPayloadWithinLimit } from '../prompt/checks';
import { abortRun } from '../run/abortRun';
import type { ActiveTurn } from '../run/activeTurn';
import { endTurn } from '../run/endTurn';
import { showRunning } from '../run/status';
import { bindRunIdToTurn } from '../run/turnOfEvent';
import type { ToolCall } from '../settlement/settlement';
import { emit, guarded, isCurrentTurn, laterInTurn, type Turns } from '../turns';
import { isPlanModeResponseComplete } from './plan';

/** What helps an agent that only plans and does not come to its plan. */

const PLAN_MODE_SAFETY_RECOVERY_AFTER_ABORT_FALLBACK_MS = 1_500;
const PLAN_MODE_SAFETY_RECOVERY_AFTER_LIFECYCLE_END_MS = 100;
const RETRY_PAUSE_MS = 500;
const CHAT_SEND_TIMEOUT_MS = 90_000;

export interface PlanModeState {
  /** The agent was asked once more for the whole plan. That happens at most once in a turn. */
  recoveryAttempted: boolean;
  /** A run that was stopped because it wanted to change something. The plan is still due. */
  abortedRunId?: string;
  timer?: NodeJS.Timeout;
  /** Calls of tools that change something. They are not shown. */
  suppressedToolCallIds: Set<string>;
}

const WHOLE_PLAN = [
  'Output the complete plan now in the same language as the original user request.',
  'Wrap it in <proposed_plan> and </proposed_plan>.',
  'Include Summary, Implementation Approach, Key Changes, Validation, and Assumptions or Questions.',
  'Use at least 8 concrete bullets or short paragraphs; do not output introductory text outside the tags.',
];

const RETRY_INSTRUCTION = [
  '[Plan Mode recovery instruction]',
  'Your previous visible response was incomplete and ended after a short preface.',
  'Do not call any tools and do not repeat environment exploration.',
  ...WHOLE_PLAN,
].join('\n');

const SAFETY_INSTRUCTION = [
  '[Plan Mode safety recovery instruction]',
  'A mutating tool call was blocked and the previous run was stopped.',
  'Do not call any tools. Use only the read-only context already gathered in this conversation.',
  ...WHOLE_PLAN,
].join('\n');

/**
 * Stops the run of a planning agent that begins to change something. Returns true if the call is not to be shown. Only a
 * runtime that does not refuse such calls itself reports them.
 */
export function stopsPlanningRun(turns: Turns, turn: ActiveTurn, { toolCallId, name, args }: ToolCall): boolean {
  const { planMode } = turn;
  if (!planMode) return false;
  if (planMode.suppressedToolCallIds.has(toolCallId)) return true;
  const reason = getPlanModeBlockedToolReason(name, args);
  if (!reason) return false;
  console.warn(`[OpenClawRuntime] stopped a planning run in session ${turn.sessionId}: ${reason}.`);
  planMode.suppressedToolCallIds.add(toolCallId);
  planMode.abortedRunId = turn.runId;
  abortRun(turns, turn);
  return true;
}

/** The stopped run has reported its abort. Returns false if the turn does not wait for that. */
export const recoversAfterAbort = (turns: Turns, turn: ActiveTurn) =>
  schedulePlanModeSafetyRecovery(turns, turn, PLAN_MODE_SAFETY_RECOVERY_AFTER_ABORT_FALLBACK_MS);

/** The stopped run is over. Returns false if the turn does not wait for that. */
export const recoversAfterEnd = (turns: Turns, turn: ActiveTurn, runId: string) =>
  (!runId || runId === turn.planMode?.abortedRunId) &&
  schedulePlanModeSafetyRecovery(turns, turn, PLAN_MODE_SAFETY_RECOVERY_AFTER_LIFECYCLE_END_MS);

function schedulePlanModeSafetyRecovery(turns: Turns, turn: ActiveTurn, delayMs: number): boolean {
  const { planMode } = turn;
  if (!planMode?.abortedRunId || turn.stopRequested) return false;
  clearTimeout(planMode.timer);
  planMode.timer = laterInTurn(turns, turn, delayMs, 'the recovery of a plan', () => {
    recoverPlanModeAfterSafetyAbort(turns, turn, planMode).catch(error => {
      console.error(
        `[OpenClawRuntime] failed to resume plan generation after a safety abort in session ${turn.sessionId}:`,
        error,
      );
      if (isCurrentTurn(turns, turn)) endWithoutPlan(turns, turn);
    });
  });
  return true;
}

async function recoverPlanModeAfterSafetyAbort(turns: Turns, turn: ActiveTurn, planMode: PlanModeState): Promise<void> {
  planMode.abortedRunId = undefined;
  await sendAgain(turns, turn, SAFETY_INSTRUCTION);
}

function endWithoutPlan(turns: Turns, { sessionId, runId }: ActiveTurn): void {
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Idle,
    tell: () => emit(turns.events, 'complete', sessionId, runId),
  });
}

/** Returns whether a planning agent has ended with a preface instead of its plan, and can be asked once more. */
export const lacksPlan = ({ planMode }: ActiveTurn, message: unknown) =>
  planMode?.recoveryAttempted === false && !isPlanModeResponseComplete(extractGatewayMessageText(message));

/** Asks for the whole plan. Returns false if that is not possible, so that the answer counts as it is. */
export async function retryIncompletePlanModeResponse(turns: Turns, turn: ActiveTurn): Promise<boolean> {
  const { planMode, sessionId } = turn;
  if (planMode) planMode.recoveryAttempted = true;
  console.log(`[OpenClawRuntime] asks for the whole plan in session ${sessionId}.`);
  try {
    await sendAgain(turns, turn, RETRY_INSTRUCTION, RETRY_PAUSE_MS);
    return true;
  } catch (error) {
    console.warn(`[OpenClawRuntime] the whole plan could not be asked for in session ${sessionId}:`, error);
    return false;
  }
}

/** Lets another run take the place of the turn's run. It may change nothing either. */
async function sendAgain(turns: Turns, turn: ActiveTurn, message: string, pauseMs = 0): Promise<void> {
  const { sessionId, sessionKey } = turn;
  const cwd = turns.store.getSession(sessionId, 0)?.cwd.trim();
  const request: ChatSendParams = {
    sessionKey,
    message,
    idempotencyKey: randomUUID(),
    deliver: false,
    readOnly: true,
    ...(cwd && { cwd: path.resolve(cwd) }),
  };
  replaceRun(turns, turn, request.idempotencyKey);
  showRunning(turns, sessionId);
  assertOpenClawChatSendPayloadWithinLimit(sessionId, request);
  if (pauseMs > 0) await sleep(pauseMs);
  if (!isCurrentTurn(turns, turn) || turn.stopRequested) return;
  const answer = await turns.link
    .requireGatewayClient()
    .request<AnswerOf<'chat.send'>>('chat.send', { ...request }, { timeoutMs: CHAT_SEND_TIMEOUT_MS });
  if (isCurrentTurn(turns, turn)) bindRunIdToTurn(turns, sessionId, trimmedText(answer?.runId));
}

/** The old run counts as closed at once: its end is still to be reported, and would end the turn. */
function replaceRun(turns: Turns, turn: ActiveTurn, runId: string): void {
  const { sessionId, sessionKey, knownRunIds } = turn;
  for (const old of knownRunIds) {
    turns.closedRuns.rememberRecentlyClosedRunId(old, { sessionId, sessionKey });
    turns.sessionIdByRunId.delete(old);
    turns.eventOrder.forgetRun(old);
  }
  knownRunIds.clear();
  turn.runId = runId;
  guarded('the change to another run', () => turn.settlement.beginAgain());
  bindRunIdToTurn(turns, sessionId, runId);
}
