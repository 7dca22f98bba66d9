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

    restoreTexts(state, { payload }: PayloadAction<KeptTexts>) {
      Object.assign(state, payload);
    },
    setConfig(state, { payload }: PayloadAction<CoworkState['config']>) {
      state.config = payload;
    },
    updateConfig(state, { payload }: PayloadAction<CoworkState['config']>) {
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
