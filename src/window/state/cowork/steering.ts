/*
 * Keeps two lists of steers per session, the waiting ones and the rejected ones. `putSteer` adds
 * or replaces by id, and `dropSteer` removes an entry together with a list that becomes empty. A
 * status change looks a steer up in both lists, and a rejection moves it from the first to the
 * second.
 */
import type { PayloadAction } from '@reduxjs/toolkit';
import { CoworkSteerStatus } from '@shared/cowork/enums';
import type { CoworkPendingSteer } from './records';
import type { CoworkState } from './state';

/**
 * Counted per session. A new steer beyond it is ignored without an error.
 */
export const COWORK_STEER_QUEUE_LIMIT = 20;
const REJECTED_STEERS_KEPT = 20;

type SteerLists = Record<string, CoworkPendingSteer[]>;
type OneSteer<Fields = {}> = PayloadAction<{ sessionId: string; steerId: string } & Fields>;

export const steeringActions = {
  addPendingSteer(state: CoworkState, { payload }: PayloadAction<CoworkPendingSteer>) {
    const queue = state.pendingSteers[payload.sessionId] ?? [];
    // A steer that is already queued gets through even when the queue is full, because it replaces
    // its old entry: with 20 waiting, a changed one is stored and a new one isn't.
    const isQueued = queue.some(steer => steer.id === payload.id);
    if (isQueued || queue.length < COWORK_STEER_QUEUE_LIMIT) putSteer(state.pendingSteers, payload);
  },

  updateSteerStatus(
    state: CoworkState,
    { payload }: OneSteer<Pick<CoworkPendingSteer, 'status' | 'error' | 'reason'>>,
  ) {
    const { sessionId, steerId, status, error, reason } = payload;
    const isIt = (steer: CoworkPendingSteer) => steer.id === steerId;
    const steer = state.pendingSteers[sessionId]?.find(isIt) ?? state.rejectedSteers[sessionId]?.find(isIt);
    if (!steer) return;
    // A new object, made before the steer is taken out of its list. An earlier error or reason
    // stays when the update brings none.
    const updated = {
      ...steer,
      status,
      updatedAt: Date.now(),
      ...(error && { error }),
      ...(reason && { reason }),
    };
    dropSteer(state.pendingSteers, sessionId, steerId);
    if (status === CoworkSteerStatus.Rejected) {
      putSteer(state.rejectedSteers, updated);
      // Keeps the newest: when a 21st is rejected, the oldest one goes.
      state.rejectedSteers[sessionId] = state.rejectedSteers[sessionId]!.slice(-REJECTED_STEERS_KEPT);
    } else if (status !== CoworkSteerStatus.Pending) {
      dropSteer(state.rejectedSteers, sessionId, steerId);
    }
  },

  removePendingSteer(state: CoworkState, { payload }: OneSteer) {
    dropSteer(state.pendingSteers, payload.sessionId, payload.steerId);
  },

  removeRejectedSteer(state: CoworkState, { payload }: OneSteer) {
    dropSteer(state.rejectedSteers, payload.sessionId, payload.steerId);
  },

  clearSteerQueue(state: CoworkState, { payload }: PayloadAction<string>) {
    delete state.pendingSteers[payload];
  },

  setSteerDraft(state: CoworkState, { payload }: PayloadAction<{ sessionId: string; draft: string }>) {
    state.steerDrafts[payload.sessionId] = payload.draft;
  },
};

function putSteer(lists: SteerLists, steer: CoworkPendingSteer): void {
  lists[steer.sessionId] ??= [];
  const list = lists[steer.sessionId]!;
  // A known steer is replaced where it stands, so the order in which the queue is worked off
  // doesn't change.
  const position = list.findIndex(({ id }) => id === steer.id);
  if (position < 0) list.push(steer);
  else list[position] = steer;
}

function dropSteer(lists: SteerLists, sessionId: string, steerId: string): void {
  const rest = lists[sessionId]?.filter(steer => steer.id !== steerId);
  // The key goes with the last entry. A session without a list ends up here too, and nothing
  // happens.
  if (rest?.length) lists[sessionId] = rest;
  else delete lists[sessionId];
}
