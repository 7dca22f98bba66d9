/*
 * Joins the action maps of the separate modules into one slice, so that all of them work on the
 * same CoworkState. The maps are spread in order: if two used the same action name, the later
 * would silently replace the earlier. Actions for the configuration, the media choice and the
 * restoring of kept texts are defined here directly.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { CoworkMediaSelection } from '@shared/cowork/records';
import { btwActions } from './btw';
import { contextActions } from './context';
import { draftActions } from './drafts';
import { messageRailActions } from './messageRail';
import { messageActions } from './messages';
import { permissionActions } from './permissions';
import { planConfirmationActions } from './planConfirmation';
import { sessionActions } from './sessions';
import { type CoworkState, initialCoworkState, type KeptTexts } from './state';
import { steeringActions } from './steering';

/** Everything that the window knows of sessions. Each concern has its actions in a module of its own. */
export const coworkSlice = createSlice({
  name: 'cowork',
  initialState: initialCoworkState,
  reducers: {
    ...sessionActions,
    ...messageActions,
    ...messageRailActions,
    ...contextActions,
    ...permissionActions,
    ...steeringActions,
    ...btwActions,
    ...planConfirmationActions,
    ...draftActions,

    /** What the user has typed meanwhile stays. */
    restoreTexts(state, { payload }: PayloadAction<KeptTexts>) {
      // The later spread wins for each session as a whole. If both sides have steers queued for
      // session a, the present queue stays and the kept one is dropped, not joined to it.
      state.draftPrompts = { ...payload.draftPrompts, ...state.draftPrompts };
      state.steerDrafts = { ...payload.steerDrafts, ...state.steerDrafts };
      state.pendingSteers = { ...payload.pendingSteers, ...state.pendingSteers };
      state.rejectedSteers = { ...payload.rejectedSteers, ...state.rejectedSteers };
    },
    setConfig(state, { payload }: PayloadAction<CoworkState['config']>) {
      state.config = payload;
    },
    updateConfig(state, { payload }: PayloadAction<CoworkState['config']>) {
      // The merge is shallow: keys missing from the payload keep their values, but a nested object
      // is replaced entirely.
      Object.assign(state.config, payload);
    },
    setMediaModels(state, { payload }: PayloadAction<unknown[]>) {
      state.mediaModels = payload;
    },
    setMediaSelection(state, { payload }: PayloadAction<CoworkMediaSelection | null>) {
      state.mediaSelection = payload;
    },
  },
});

export * from './records';
export { type CoworkState, HOME_DRAFT_KEY, type KeptTexts } from './state';
export { COWORK_STEER_QUEUE_LIMIT } from './steering';
