/*
 * Puts a user's message into a turn that is already running. The text is cleaned and the turn
 * checked locally first, so hopeless requests never reach the gateway; then the gateway is asked
 * to queue the message. Refusals and thrown request errors alike become a result with a reason
 * that the window can show, together with the window's own steer id.
 */
import { CoworkMessageType, CoworkSteerRejectReason, CoworkSteerStatus } from '@shared/cowork/enums';
import type { CoworkSteerResult } from '@shared/cowork/records';
import { stripNullChars } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { type AnswerOf, SteerRejectReason } from '@shared/runtime';
import { addRow } from './messages/rows';
import { SESSION_PATCH_TIMEOUT_MS } from './model/modelSync';
import type { Turns } from './turns';

/**
 * The keys are typed as unknown, so whatever the gateway answers can be looked up. A reason not
 * listed here, or none at all, becomes `Unknown`.
 */
const REASONS = new Map<unknown, CoworkSteerRejectReason>([
  [SteerRejectReason.NoActiveRun, CoworkSteerRejectReason.NoActiveTurn],
  [SteerRejectReason.NotStreaming, CoworkSteerRejectReason.NotStreaming],
  [SteerRejectReason.Compacting, CoworkSteerRejectReason.ContextMaintenance],
  [SteerRejectReason.RuntimeRejected, CoworkSteerRejectReason.RuntimeRejected],
]);

const mapOpenClawSteerRejectReason = (reason: unknown) => REASONS.get(reason) ?? CoworkSteerRejectReason.Unknown;

/** Adds a message of the user to the running turn. */
export async function submitSteer(
  turns: Turns,
  sessionId: string,
  text: string,
  clientSteerId: string,
): Promise<CoworkSteerResult> {
  const rejected = (reason: CoworkSteerRejectReason, error: string): CoworkSteerResult => {
    console.warn('[OpenClawRuntime] steer rejected.', `Session ${sessionId}.`, `Reason ${reason}.`);
    return { success: false, status: CoworkSteerStatus.Rejected, clientSteerId, reason, error };
  };
  // Null characters go first, so a text of nothing but those and spaces counts as empty.
  const message = stripNullChars(text).trim();
  if (!message) return rejected(CoworkSteerRejectReason.EmptyInput, 'Steer input is required.');
  const turn = turns.activeTurns.get(sessionId);
  if (!turn) return rejected(CoworkSteerRejectReason.NoActiveTurn, 'There is no active session turn to steer.');
  if (turn.contextMaintenanceToolCallIds.size > 0) {
    return rejected(
      CoworkSteerRejectReason.ContextMaintenance,
      'The active turn is organizing context and cannot accept steer input yet.',
    );
  }
  try {
    const params = { key: turn.sessionKey, message, idempotencyKey: clientSteerId };
    const answer = await turns.link
      .requireGatewayClient()
      .request<AnswerOf<'sessions.queueSteer'>>('sessions.queueSteer', params, { timeoutMs: SESSION_PATCH_TIMEOUT_MS });
    // The row is added only once the message is queued, so a rejected message does not appear in
    // the session.
    if (answer?.queued === true) {
      addRow(turns, sessionId, CoworkMessageType.User, message);
      console.debug('[OpenClawRuntime] steer accepted by active-run queue.', { sessionId, clientSteerId });
      return { success: true, status: CoworkSteerStatus.Accepted, clientSteerId };
    }
    // `||` also skips an empty message. With reason `compacting` and no message, the text ends in
    // "(compacting)"; without a reason it ends in "(unknown)".
    const error = answer?.errorMessage || `Steer was rejected by OpenClaw (${answer?.reason || 'unknown'}).`;
    return rejected(mapOpenClawSteerRejectReason(answer?.reason), error);
  } catch (error) {
    const told = errorText(error);
    // An older runtime is recognised by the wording of its error. "unknown method:
    // sessions.queueSteer" is reported as unsupported, while "timeout" is passed on as a rejection
    // with its own text.
    if (!/unknown method|not found|no handler/i.test(told)) {
      return rejected(CoworkSteerRejectReason.RuntimeRejected, told);
    }
    return rejected(
      CoworkSteerRejectReason.RuntimeUnsupported,
      'The current OpenClaw runtime does not expose same-turn steering yet. Rebuild the pinned runtime with Kelvra Vorlo Code patches.',
    );
  }
}
