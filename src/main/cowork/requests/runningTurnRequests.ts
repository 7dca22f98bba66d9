/*
 * Passes what the user sends during a turn on to the router: steering text, side questions, their
 * cancellation and goal commands. Input is trimmed and checked first, and a refusal names its
 * reason. Goal commands and side questions wait for the engine to be ready, steering only looks at
 * its present state, and cancelling does neither. Steering and side questions return failures as
 * results that carry the caller's id, so the answer can be matched to the request.
 */
import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import type { ReceivedOf, SentOf } from '@shared/bridge/define';
import { cowork } from '@shared/cowork/bridge';
import { COWORK_BTW_IDENTIFIER_MAX_CHARS } from '@shared/cowork/btw/limits';
import { normalizeCoworkBtwQuestion } from '@shared/cowork/btw/question';
import { CoworkSteerRejectReason, CoworkSteerStatus } from '@shared/cowork/enums';
import type { CoworkSteerResult } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import { type CoworkTextKey, t } from '../texts';
import type { CoworkHandlerDeps } from './deps';
import { ensureEngine, getEngineNotReadyResponse } from './engineReady';
import { buildFollowUpSystemPrompt } from './systemPrompt';

/**
 * An id exactly as long as the limit is still accepted. Refusals return the run id shortened, so
 * an oversized one isn't sent back whole.
 */
const isTooLong = (id: string) => id.length > COWORK_BTW_IDENTIFIER_MAX_CHARS;
const shorten = (id: string) => id.slice(0, COWORK_BTW_IDENTIFIER_MAX_CHARS);

/** Handles steering, side questions and goals. */
export function registerRunningTurnRequests({ answer, handle }: MainBridge, deps: CoworkHandlerDeps): void {
  // These three build their own failure results, with fields such as the run id, so they are given
  // no general failure message as the goal command is.
  answer(cowork.submitSteer, request => submitSteer(deps, request));
  answer(cowork.submitBtw, request => submitBtw(deps, request));
  answer(cowork.abortBtw, request => abortBtw(deps, request));

  handle(cowork.runGoalCommand, 'Failed to run goal command', async request => {
    const notReady = await ensureEngine(deps);
    if (notReady) return notReady;
    const sessionId = trimmedText(request?.sessionId);
    const command = trimmedText(request?.command);
    if (!sessionId || !command) throw new Error('Session id and goal command are required.');
    // Logs the second word only: '/goal pause now' gives 'pause', and a command of one word gives
    // 'status'.
    console.log(`[CoworkGoal] Session ${sessionId}: ${command.split(/\s+/)[1] ?? 'status'}.`);
    return { goal: await deps.router.runGoalCommand(sessionId, command, buildFollowUpSystemPrompt(deps, sessionId)) };
  });
}

async function submitSteer(
  { engine, router }: CoworkHandlerDeps,
  request: SentOf<typeof cowork.submitSteer>[0],
): Promise<CoworkSteerResult> {
  // A caller that sends no id gets one made from the current time, and every result built here
  // carries it.
  const clientSteerId = trimmedText(request?.clientSteerId) || `steer-${Date.now()}`;
  const rejected = { success: false, status: CoworkSteerStatus.Rejected, clientSteerId };
  const sessionId = trimmedText(request?.sessionId);
  const text = trimmedText(request?.text);
  if (!sessionId || !text) {
    return {
      ...rejected,
      reason: CoworkSteerRejectReason.EmptyInput,
      error: 'Session id and steer input are required.',
    };
  }
  // Don't wait for pending changes of the settings: they may be waiting for this turn.
  const engineStatus = engine.getOpenClawEngineManager().getStatus();
  if (engineStatus.phase !== OpenClawEnginePhase.Running) {
    // The rejected fields are spread last, so they win over fields of the same name in the
    // engine's response.
    return {
      ...getEngineNotReadyResponse(engineStatus),
      ...rejected,
      reason: CoworkSteerRejectReason.RuntimeRejected,
    };
  }
  try {
    const result = await router.submitSteer(sessionId, text, clientSteerId);
    console.log(`[CoworkSteer] Session ${sessionId}: ${result.status}${result.reason ? `, ${result.reason}` : ''}.`);
    return result;
  } catch (error) {
    return {
      ...rejected,
      reason: CoworkSteerRejectReason.Unknown,
      error: failure(error, 'Failed to submit steer input').error,
    };
  }
}

async function submitBtw(
  deps: CoworkHandlerDeps,
  request: SentOf<typeof cowork.submitBtw>[0],
): Promise<ReceivedOf<typeof cowork.submitBtw>> {
  const sessionId = trimmedText(request?.sessionId);
  const runId = trimmedText(request?.runId);
  const question = normalizeCoworkBtwQuestion(typeof request?.question === 'string' ? request.question : '');
  const refused = (key: CoworkTextKey) => ({ success: false, runId: shorten(runId), error: t(key) });
  if (!sessionId || !runId || !question) return refused('coworkBtwRequestRequired');
  // Comes before the ids are logged or passed to the router.
  if (isTooLong(sessionId) || isTooLong(runId)) return refused('coworkBtwInvalidIdentifier');
  if (/[\r\n]/.test(question)) return refused('coworkBtwSingleLine');
  console.debug(`[CoworkBtw] Session ${sessionId}, run ${runId}: question of ${question.length} characters.`);
  try {
    const notReady = await ensureEngine(deps);
    // The await has to stay inside the try: a promise returned as it is would reject past the
    // catch, and the caller would lose the result with its run id.
    return notReady ? { ...notReady, runId } : await deps.router.submitBtw(sessionId, question, runId);
  } catch (error) {
    return { ...failure(error, t('coworkBtwSubmitFailed')), runId };
  }
}

async function abortBtw(
  { router }: CoworkHandlerDeps,
  request: SentOf<typeof cowork.abortBtw>[0],
): Promise<ReceivedOf<typeof cowork.abortBtw>> {
  const sessionId = trimmedText(request?.sessionId);
  const runId = trimmedText(request?.runId);
  const refused = (key: CoworkTextKey) => ({ success: false, aborted: false, runId: shorten(runId), error: t(key) });
  // Missing and overlong ids get the same refusal here, unlike in a new question.
  if (!sessionId || !runId || isTooLong(sessionId) || isTooLong(runId)) return refused('coworkBtwInvalidIdentifier');
  try {
    return await router.abortBtw(sessionId, runId);
  } catch (error) {
    // The cause goes to the log only. The caller gets a fixed text in the user's language.
    console.warn('[CoworkBtw] side question could not be stopped:', error);
    return refused('coworkBtwStopFailed');
  }
}
