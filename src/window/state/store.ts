/*
 * Joins the slices' reducers into one Redux store and derives typed hooks from it. The keys of the
 * reducer map name the parts of the state, so `imSlice` is read as `state.im`. The store is made
 * when the module is first loaded, and its importers share it.
 */
import { configureStore } from '@reduxjs/toolkit';
import { useDispatch, useSelector } from 'react-redux';
import { agentSlice } from './agentSlice';
import { artifactSlice } from './artifact';
import { asrQuotaSlice } from './asrQuotaSlice';
import { authSlice } from './authSlice';
import { coworkSlice } from './cowork';
import { frameSlice } from './frameSlice';
import { imSlice } from './imSlice';
import { kitSlice } from './kitSlice';
import { mcpSlice } from './mcpSlice';
import { modelSlice } from './modelSlice';
import { quickActionSlice } from './quickActionSlice';
import { scheduledTaskSlice } from './scheduledTaskSlice';
import { skillSlice } from './skillSlice';
import { subagentSlice } from './subagentSlice';

/** All view state that screens share. Nothing of it outlives the page. */
export const store = configureStore({
  reducer: {
    frame: frameSlice.reducer,
    model: modelSlice.reducer,
    cowork: coworkSlice.reducer,
    skill: skillSlice.reducer,
    mcp: mcpSlice.reducer,
    im: imSlice.reducer,
    quickAction: quickActionSlice.reducer,
    scheduledTask: scheduledTaskSlice.reducer,
    agent: agentSlice.reducer,
    asrQuota: asrQuotaSlice.reducer,
    auth: authSlice.reducer,
    artifact: artifactSlice.reducer,
    kit: kitSlice.reducer,
    subagent: subagentSlice.reducer,
  },
});

/**
 * Derived from the store, so a slice added to the map appears here and in the selectors by itself.
 */
export type RootState = ReturnType<typeof store.getState>;
export const useAppSelector = useSelector.withTypes<RootState>();
/**
 * Carries the store's own dispatch type, which accepts thunks as well as plain actions.
 */
export const useAppDispatch = useDispatch.withTypes<typeof store.dispatch>();
