/*
 * Keeps the question about a proposed plan in the store, one record for each session, and sends
 * the turn that carries the plan out. An effect records the newest plan as awaiting once streaming
 * has stopped, and the hook offers its message id to the view. A confirmation checks the store
 * again before it sends anything, since the view may be behind. A refused or failed attempt ends
 * in false, and onConfirmed is not called.
 */
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkSession } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { refusalText } from '@window/services/cowork/sending';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast, showToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice, PlanConfirmationState } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useMemo, useRef } from 'react';
import { carryOutPlan, type SubmitPrompt } from '../../composer';
import type { PlanDecision } from '../assistant/AssistantTurnBlock';
import { logDiagnostic } from '../diagnostics';
import { findLatestProposedPlan } from './latestPlan';

const { setPlanConfirmationAwaiting } = coworkSlice.actions;

/** Asks the user about the newest plan, as long as the composer is in plan mode, and acts on the answer. */
export function usePlanConfirmation(
  session: CoworkSession,
  onContinue: SubmitPrompt,
  onConfirmed: () => void,
): PlanDecision {
  const { id: sessionId, messages } = session;
  const isAtEnd = reachesEnd(session);
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  const isPlanning = useAppSelector(
    ({ cowork }) => cowork.draftCollaborationModes[sessionId] === CoworkCollaborationMode.Plan,
  );
  const confirmation = useAppSelector(({ cowork }) => cowork.planConfirmations[sessionId]);

  useEffect(() => {
    if (isStreaming || !isPlanning || !isAtEnd) return;
    const plan = findLatestProposedPlan(messages);
    // Both id and hash must match, so a plan whose text changed within the same message is asked
    // about again. Without a plan the id comparison already fails, before the hash is read.
    const isHandled =
      confirmation?.state === PlanConfirmationState.Handled &&
      confirmation.messageId === plan?.messageId &&
      confirmation.planTextHash === plan.planTextHash;
    if (plan && !isHandled) store.dispatch(setPlanConfirmationAwaiting({ sessionId, ...plan }));
  }, [isStreaming, isPlanning, isAtEnd, messages, confirmation, sessionId]);

  // Renewed at each render, so that the memoized callbacks below reach the current onContinue and
  // onConfirmed without depending on them.
  const confirm = useRef<(messageId: string) => void>(undefined);
  confirm.current = async messageId => {
    if (await confirmPlan(messageId, onContinue)) onConfirmed();
  };

  // The record outlasts these conditions. Leaving plan mode or starting a stream hides the
  // question without touching the record.
  const isAwaiting = !isStreaming && isPlanning && isAtEnd && confirmation?.state === PlanConfirmationState.Awaiting;
  return useMemo(
    () => ({
      planConfirmationMessageId: isAwaiting ? confirmation.messageId : undefined,
      onConfirmPlan: messageId => confirm.current?.(messageId),
      onAdjustPlan: () => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false }),
    }),
    [isAwaiting, confirmation?.messageId],
  );
}

/** Whether the agent is at it now. */
async function confirmPlan(messageId: string, onContinue: SubmitPrompt): Promise<boolean> {
  const { currentSession: session, isStreaming } = store.getState().cowork;
  // The id comes from a rendered button. If a newer plan has arrived since, nothing is sent and no
  // toast appears.
  if (!session || !reachesEnd(session) || findLatestProposedPlan(session.messages)?.messageId !== messageId)
    return false;
  if (isStreaming || session.status === CoworkSessionStatus.Running) {
    showToast(t('coworkSessionStillRunning'));
    return false;
  }
  logDiagnostic('debug', `Confirmed proposed plan ${messageId} for session ${session.id}.`);

  // The undefined values fill the optional parameters in between, so that the mode arrives as the
  // seventh argument. The turn is thus sent in default mode, although the composer is still in
  // plan mode.
  return carryOutPlan(session.id, messageId, skillPrompt =>
    onContinue(
      t('coworkPlanConfirmExecutionPrompt'),
      skillPrompt,
      ...([undefined, undefined, undefined, undefined] as const),
      CoworkCollaborationMode.Default,
    ),
  ).catch(error => {
    showErrorToast(refusalText({ error: errorText(error) }));
    return false;
  });
}
