/*
 * Sends side questions to the gateway and stops them on request. `submitBtw` connects, checks,
 * registers the question as pending and then sends it; the call's own result says only whether the
 * question was accepted, while the answer arrives later as an event. `abortBtw` marks the pending
 * question as stopping, asks the gateway to abort it and settles it after a confirmation. Both
 * share the pending entry with the event handlers, which may end the question during any await, so
 * the code looks at its state again afterwards.
 */
import path from 'node:path';
import type { ReceivedOf } from '@shared/bridge/define';
import type { cowork } from '@shared/cowork/bridge';
import { CoworkBtwStatus } from '@shared/cowork/enums';
import type { CoworkSession } from '@shared/cowork/records';
import { trimmedText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { type AnswerOf, type ChatSendParams, SIDE_QUESTION_PREFIX } from '@shared/runtime';
import { assertOpenClawChatSendPayloadWithinLimit } from '../prompt/checks';
import { CHAT_SEND_TIMEOUT_MS } from '../run/runTurn';
import { CLIENT_TIMEOUT_MS } from '../run/watchdog';
import { conversationKey, rememberSessionKey } from '../sessions/sessionKeys';
import { t } from '../texts';
import type { Turns } from '../turns';
import { addBtwRunId, failBtwRun, type PendingBtwRun, settleBtwRun } from './pending';

const ABORT_TIMEOUT_MS = 10_000;

/** Sends a question that the agent answers beside its work. The answer comes as the event `btwResult`. */
export async function submitBtw(
  turns: Turns,
  sessionId: string,
  question: string,
  runId: string,
): Promise<ReceivedOf<typeof cowork.submitBtw>> {
  const { sideQuestions, store, link } = turns;
  const refused = (error: string) => ({ success: false as const, runId, error });
  try {
    await link.ensureGatewayClientReady();
    // Nothing is awaited between these checks and the registration, so two questions cannot both pass.
    if (sideQuestions.pending.has(sessionId)) return refused(t('coworkBtwAlreadyPending'));
    // The id must be new among pending and recently closed questions and among turns, because
    // later events are assigned by run id alone.
    if (sideQuestions.owns(runId) || turns.sessionIdByRunId.has(runId)) return refused(t('coworkBtwRunConflict'));
    const session = store.getSession(sessionId, 0);
    if (!session) return refused(t('coworkBtwSessionNotFound', { sessionId }));

    const request = buildRequest(turns, session, question, runId);
    // The size check comes before the registration, so a request that is too large throws without
    // leaving a pending question that would block the session.
    assertOpenClawChatSendPayloadWithinLimit(sessionId, request);
    const run = register(turns, session, request.sessionKey, question, runId);
    const answer = await link
      .requireGatewayClient()
      .request<AnswerOf<'chat.send'>>('chat.send', { ...request }, { timeoutMs: CHAT_SEND_TIMEOUT_MS });
    // The gateway may run the question under an id of its own. If the request was `q` and the
    // answer says `theirs`, events under either id now find this question. If the question has
    // already ended, the new id is remembered as closed instead.
    const gatewayRunId = trimmedText(answer?.runId);
    if (gatewayRunId && !addBtwRunId(turns, run, gatewayRunId)) return refused(t('coworkBtwInvalidResult'));
    return { success: true, runId };
  } catch (thrown) {
    console.warn('[CoworkBtw] failed to submit side question.', { sessionId, runId }, thrown);
    const error = errorText(thrown);
    // Three cases meet here. A question that is still pending fails and tells the windows; one
    // that has already ended counts as submitted; one that was never registered is just refused.
    const run = sideQuestions.find(runId);
    if (run) failBtwRun(turns, run, error, 'chat.send rejected');
    // The result may have come although the request has failed.
    else if (sideQuestions.settled.isRecentlyClosedRunId(runId)) return { success: true, runId };
    return refused(error);
  }
}

/**
 * The run id doubles as the idempotency key, which is how the gateway's events can be matched to
 * the question. A blank folder leaves `cwd` out altogether, since `path.resolve` would turn an
 * empty string into the process's own folder.
 */
function buildRequest(turns: Turns, session: CoworkSession, question: string, runId: string): ChatSendParams {
  const cwd = session.cwd.trim();
  return {
    sessionKey: conversationKey(turns, session),
    message: `${SIDE_QUESTION_PREFIX} ${question}`,
    deliver: false,
    idempotencyKey: runId,
    ...(cwd && { cwd: path.resolve(cwd) }),
  };
}

/** Registers the question before it is sent, because its result can arrive before the request is answered. */
function register(turns: Turns, session: CoworkSession, sessionKey: string, question: string, runId: string) {
  const sessionId = session.id;
  rememberSessionKey(turns, sessionId, sessionKey);
  const run: PendingBtwRun = {
    clientRunId: runId,
    sessionId,
    sessionKey,
    agentId: session.agentId || 'main',
    question,
    gatewayRunIds: new Set([runId]),
    createdAt: Date.now(),
    stopRequested: false,
  };
  // `unref` keeps this timer from holding the process open. `forget` clears it when the question
  // ends.
  run.timeoutTimer = setTimeout(
    () => failBtwRun(turns, run, t('coworkBtwTimeout'), 'timeout'),
    CLIENT_TIMEOUT_MS,
  ).unref();
  turns.sideQuestions.pending.set(sessionId, run);
  console.log('[CoworkBtw] submitting side question.', {
    sessionId,
    runId,
    sessionKey,
    chars: question.length,
    besideTurn: turns.activeTurns.has(sessionId),
  });
  return run;
}

/** Stops a question. It counts as stopped only when the gateway confirms that. */
export async function abortBtw(
  turns: Turns,
  sessionId: string,
  runId: string,
): Promise<ReceivedOf<typeof cowork.abortBtw>> {
  const { sideQuestions } = turns;
  const refused = (error: string) => ({ success: false as const, aborted: false, runId, error });
  const run = sideQuestions.pending.get(sessionId);
  if (run?.clientRunId !== runId) return refused(t('coworkBtwNoPending'));
  // The question's end will tell every window.
  if (run.stopRequested) return { success: true, aborted: false, runId };
  // Set before the await, so that an abort or error event arriving in the meantime ends the
  // question as stopped and not as failed.
  run.stopRequested = true;
  console.log('[CoworkBtw] stopping side question.', { sessionId, runId });
  let aborted = false;
  try {
    aborted = await abortInGateway(turns, run);
  } catch (error) {
    console.warn('[CoworkBtw] failed to stop side question.', { sessionId, runId }, error);
  }
  // The question ended while the gateway was being asked, and its ending has been told. `aborted`
  // may be false here although the call succeeds.
  if (!sideQuestions.isPending(run)) return { success: true, aborted, runId };
  if (!aborted) {
    // Taking the mark back allows another try and lets later errors count as failures again.
    run.stopRequested = false;
    console.warn('[CoworkBtw] gateway did not confirm side-question stop.', { sessionId, runId });
    return refused(t('coworkBtwStopFailed'));
  }
  settleBtwRun(turns, run, { status: CoworkBtwStatus.Stopped }, 'user requested stop');
  return { success: true, aborted, runId };
}

async function abortInGateway({ link }: Turns, { sessionKey, gatewayRunIds }: PendingBtwRun): Promise<boolean> {
  const client = link.requireGatewayClient();
  // Sets keep insertion order, so the id learned last is tried first: `theirs` before `q`. The
  // copy also fixes the list while answers are awaited.
  for (const runId of [...gatewayRunIds].reverse()) {
    const answer = await client.request<Partial<AnswerOf<'chat.abort'>>>(
      'chat.abort',
      { sessionKey, runId },
      { timeoutMs: ABORT_TIMEOUT_MS },
    );
    // `aborted` alone is not enough: the answer must also name one of this question's ids. A
    // request that throws ends the loop, and `abortBtw` treats that as unconfirmed.
    if (answer?.aborted === true && answer.runIds?.some(id => gatewayRunIds.has(id))) return true;
  }
  return false;
}
