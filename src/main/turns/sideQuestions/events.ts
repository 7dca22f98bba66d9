/*
 * Matches what the gateway reports about side questions to the pending question it belongs to, and
 * ends that question. A `chat.side_result` payload is checked for form, looked up by run id,
 * compared by session and agent, and then settles the question as answered, failed or stopped.
 * Chat events of these runs are kept from the turn and end a question early on an abort or error.
 * Both paths go through `settleBtwRun`, so the ending that arrives first wins.
 */
import { COWORK_BTW_IDENTIFIER_MAX_CHARS } from '@shared/cowork/btw/limits';
import { normalizeCoworkBtwQuestion } from '@shared/cowork/btw/question';
import { CoworkBtwStatus } from '@shared/cowork/enums';
import { trimmedText } from '@shared/cowork/text';
import { t } from '../texts';
import type { Turns } from '../turns';
import { addBtwRunId, failBtwRun, settleBtwRun } from './pending';

type Payload = Record<string, unknown>;

const OPENCLAW_BTW_SESSION_KEY_MAX_CHARS = 512;

interface SideResult {
  runId: string;
  sessionKey: string;
  agentId: string;
  text: string;
  isError: boolean;
}

/** Takes the answer to a side question. */
export function handleBtwSideResult(turns: Turns, payload: Payload): void {
  const { sideQuestions } = turns;
  const result = normalizeBtwSideResultPayload(payload);
  // A malformed payload may still carry a usable run id. Looking it up lets that question fail at
  // once instead of waiting for its timeout.
  const run = sideQuestions.find(result?.runId ?? trimmedText(payload.runId));
  if (!result) {
    console.warn('[CoworkBtw] dropped malformed chat.side_result payload.');
    if (run) failBtwRun(turns, run, t('coworkBtwInvalidResult'), 'malformed side result');
    return;
  }
  const { runId, sessionKey, agentId, text, isError } = result;
  if (!run) {
    // A second result for `q` finds nothing pending, but `q` is still remembered as closed, so it
    // is logged quietly as a duplicate.
    const isDuplicate = sideQuestions.settled.isRecentlyClosedRunId(runId);
    if (isDuplicate) console.debug('[CoworkBtw] ignored duplicate terminal side result.', { runId });
    else console.warn('[CoworkBtw] dropped side result without a pending request.', { runId });
    return;
  }
  // An empty agent id passes, but a different one does not. After a mismatch the question stays
  // pending, so a matching result or the timeout can still end it.
  if (sessionKey !== run.sessionKey || (agentId && agentId !== run.agentId)) {
    console.warn('[CoworkBtw] dropped side result because session or agent routing did not match.', { runId });
    return;
  }
  // The run was found by this id, so a refusal here means that `sessionIdByRunId` holds the id
  // too. The question has already failed by then.
  if (!addBtwRunId(turns, run, runId)) return;
  if (!isError) settleBtwRun(turns, run, { status: CoworkBtwStatus.Answered, answer: text }, 'side result');
  else if (run.stopRequested) {
    settleBtwRun(turns, run, { status: CoworkBtwStatus.Stopped }, 'gateway returned an error after stop');
  } else failBtwRun(turns, run, text, 'side result');
}

/** Returns true if the event belongs to a side question, so that it never touches the turn beside it. */
export function handleBtwChatEvent(turns: Turns, { runId: id, state, errorMessage }: Payload): boolean {
  const runId = trimmedText(id);
  if (!turns.sideQuestions.owns(runId)) return false;
  console.debug('[CoworkBtw] suppressed chat event for side-question run.', { runId, state });
  const run = turns.sideQuestions.find(runId);
  // The answer comes as a side result only.
  if (!run || (state !== 'aborted' && state !== 'error')) return true;
  if (run.stopRequested) settleBtwRun(turns, run, { status: CoworkBtwStatus.Stopped }, `chat ${state}`);
  else failBtwRun(turns, run, trimmedText(errorMessage), `chat ${state}`);
  return true;
}

export const isBtwAgentEvent = ({ sideQuestions }: Turns, { runId }: Payload) => sideQuestions.owns(trimmedText(runId));

function normalizeBtwSideResultPayload(payload: Payload): SideResult | undefined {
  const runId = trimmedText(payload.runId);
  const sessionKey = trimmedText(payload.sessionKey);
  const agentId = trimmedText(payload.agentId);
  const question = typeof payload.question === 'string' ? normalizeCoworkBtwQuestion(payload.question) : '';
  const isWhole =
    payload.kind === 'btw' &&
    runId &&
    sessionKey &&
    question &&
    !/[\r\n]/.test(question) &&
    Math.max(runId.length, agentId.length) <= COWORK_BTW_IDENTIFIER_MAX_CHARS &&
    sessionKey.length <= OPENCLAW_BTW_SESSION_KEY_MAX_CHARS &&
    Number.isFinite(payload.ts);
  if (!isWhole) return undefined;
  // Missing text is not malformed. An error with blank text later gets the general failure text
  // from `failBtwRun`.
  const text = typeof payload.text === 'string' ? payload.text : '';
  return { runId, sessionKey, agentId, text, isError: payload.isError === true };
}
