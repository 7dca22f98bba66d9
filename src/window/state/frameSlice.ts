import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

/** The view in which tasks are written and read. The window starts with it. */
export const COWORK_VIEW = 'cowork';

export const frameSlice = createSlice({
  name: 'frame',
  initialState: { mainView: COWORK_VIEW },
  reducers: {
    setMainView(state, { payload }: PayloadAction<string>) {
      state.mainView = payload;
    },
  },
});
