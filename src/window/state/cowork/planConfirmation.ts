/*
 * Keeps at most one plan confirmation per session, which is either awaiting an answer or handled.
 * A newer plan takes the place of the earlier one.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import { PlanConfirmationState } from './records';
import type { CoworkState } from './state';

export const planConfirmationActions = {
  setPlanConfirmationAwaiting(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; messageId: string; planTextHash: string }>,
  ) {
    const { sessionId, messageId, planTextHash } = payload;
    const known = state.planConfirmations[sessionId];
    // The hash counts too, so a changed plan text in the same message is a new plan.
    const isSame = known?.messageId === messageId && known.planTextHash === planTextHash;
    // A repeated report leaves the entry and its `updatedAt` untouched.
    if (isSame && known.state === PlanConfirmationState.Awaiting) return;
    state.planConfirmations[sessionId] = {
      sessionId,
      messageId,
      planTextHash,
      state: PlanConfirmationState.Awaiting,
      updatedAt: Date.now(),
    };
  },

  setPlanConfirmationHandled(
    state: CoworkState,
    { payload }: PayloadAction<{ sessionId: string; messageId?: string; planTextHash?: string }>,
  ) {
    const confirmation = state.planConfirmations[payload.sessionId];
    // An answer to an earlier plan must not settle the current one. Without a message id,
    // whichever plan is stored is meant.
    if (!confirmation || (payload.messageId && payload.messageId !== confirmation.messageId)) return;
    confirmation.state = PlanConfirmationState.Handled;
    confirmation.updatedAt = Date.now();
    if (payload.planTextHash) confirmation.planTextHash = payload.planTextHash;
  },

  clearPlanConfirmation(state: CoworkState, { payload }: PayloadAction<string>) {
    delete state.planConfirmations[payload];
  },
};
