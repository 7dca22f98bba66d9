/*
 * Controls plan mode for a draft and follows a proposed plan until it is approved, dismissed or
 * carried out. The mode and the plan's confirmation are both kept in the store, under the same
 * key: the draft key of a session is its id. A caller can pass the message id from
 * findApprovedPlan to carryOutPlan, which marks that plan as handled after sending.
 */
import { isPlanImplementationApproval } from '@shared/cowork/planMode/approval';
import { buildPlanModeExecutionOverridePrompt } from '@shared/cowork/planMode/executionOverride';
import { reportAnalytics } from '@window/services/analytics';
import { CoworkCollaborationMode, coworkSlice, PlanConfirmationState } from '@window/state/cowork';
import { store } from '@window/state/store';
import { log, reportPromptControl } from '../reports';
import { readDraft } from './draft';

const { Default, Plan } = CoworkCollaborationMode;
const entry = 'prompt_tools_menu';

export function togglePlanMode(draftKey: string): void {
  // Any mode but Plan counts as off, including the default that readDraft gives for a draft
  // without a mode.
  const mode = readDraft(draftKey).mode === Plan ? Default : Plan;
  const change = mode === Plan ? 'enabled' : 'disabled';
  log('debug', `plan mode ${change} for draft ${draftKey}`);
  reportPromptControl(`plan_mode_${change}`, { entry });
  store.dispatch(coworkSlice.actions.setDraftCollaborationMode({ draftKey, mode }));
  if (mode === Plan) reportAnalytics({ action: 'vudizizad_plan_mode_enabled', entry });
  else dismissPlan(draftKey);
}

/** Leaving plan mode also dismisses a plan that still waits for approval. */
function dismissPlan(sessionId: string): void {
  const confirmation = store.getState().cowork.planConfirmations[sessionId];
  // Also ends here if there is no confirmation at all, as for a draft without a plan.
  if (confirmation?.state !== PlanConfirmationState.Awaiting) return;
  const { messageId } = confirmation;
  store.dispatch(coworkSlice.actions.setPlanConfirmationHandled({ sessionId, messageId }));
}

/** Returns the plan that waits for the user, if the text approves it. */
export function findApprovedPlan(sessionId: string, text: string): string | undefined {
  const confirmation = store.getState().cowork.planConfirmations[sessionId];
  // The text is examined only while a plan is waiting, so the same words have no effect at other
  // times.
  const isApproved = confirmation?.state === PlanConfirmationState.Awaiting && isPlanImplementationApproval(text);
  return isApproved ? confirmation.messageId : undefined;
}

/** Sends the turn that carries out a plan. Plan mode ends with it, or stays if it cannot be sent. */
export async function carryOutPlan(
  sessionId: string,
  messageId: string,
  send: (skillPrompt: string) => Promise<boolean>,
): Promise<boolean> {
  const { setDraftCollaborationMode, setPlanConfirmationHandled } = coworkSlice.actions;
  // Comes before the sending, so that whatever reads the draft's mode during it no longer finds
  // Plan.
  store.dispatch(setDraftCollaborationMode({ draftKey: sessionId, mode: Default }));
  let wasSent = false;
  try {
    wasSent = await send(buildPlanModeExecutionOverridePrompt());
  } finally {
    // Runs even if send throws: wasSent is then still false, so Plan is set again and the error
    // goes on to the caller. The confirmation is left as it was, so a waiting plan can be approved
    // again.
    store.dispatch(
      wasSent
        ? setPlanConfirmationHandled({ sessionId, messageId })
        : setDraftCollaborationMode({ draftKey: sessionId, mode: Plan }),
    );
  }
  return wasSent;
}
