/*
 * Keeps one list of models from two sources, with a default choice and a choice per agent. Either
 * source can be replaced without touching the other's models. The choices are then brought into
 * line with the new list, so that they follow what is still there and accessible.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { isModelAccessible, type Model } from '@window/services/models/model';
import {
  buildInitialModelSelection,
  type ModelSelection,
  selectPreferredAccessibleModel,
  syncSelectedModelByAgent,
} from '@window/services/models/selection';

/**
 * A model without the flag counts as the user's own.
 */
const isServerModel = (model: Model) => model.isServerModel === true;

/** What can be chosen, server models first, and what is. */
export const modelSlice = createSlice({
  name: 'model',
  initialState: buildInitialModelSelection(),
  reducers: {
    setSelectedModel(state: ModelSelection, { payload }: PayloadAction<{ agentId: string; model: Model }>) {
      // An inaccessible model is ignored, and the agent's earlier choice stays.
      if (isModelAccessible(payload.model)) state.selectedModelByAgent[payload.agentId] = payload.model;
    },
    setDefaultSelectedModel(state: ModelSelection, { payload }: PayloadAction<Model>) {
      if (isModelAccessible(payload)) state.defaultSelectedModel = payload;
    },
    clearAgentSelectedModel(state: ModelSelection, { payload }: PayloadAction<string>) {
      delete state.selectedModelByAgent[payload];
    },

    setAvailableModels(state: ModelSelection, { payload }: PayloadAction<Model[]>) {
      // With [s, m] in the list, s being a server model, a payload of [n] gives [s, n].
      refresh(state, [...state.availableModels.filter(isServerModel), ...payload]);
    },
    setServerModels(state: ModelSelection, { payload }: PayloadAction<Model[]>) {
      refresh(state, [...payload, ...state.availableModels.filter(model => !isServerModel(model))]);
    },
    clearServerModels(state: ModelSelection) {
      state.availableModels = state.availableModels.filter(model => !isServerModel(model));
      // The default moves only if it was a server model. It goes to the first accessible model
      // left, or stays when there is none.
      if (isServerModel(state.defaultSelectedModel)) {
        state.defaultSelectedModel = state.availableModels.find(isModelAccessible) ?? state.defaultSelectedModel;
      }
      syncSelectedModelByAgent(state.selectedModelByAgent, state.availableModels);
    },
  },
});

function refresh(state: ModelSelection, models: Model[]): void {
  state.availableModels = models;
  // An empty list offers nothing to pick from, so the default stays, but the agents' choices are
  // still synced.
  if (models.length) state.defaultSelectedModel = selectPreferredAccessibleModel(models, state.defaultSelectedModel);
  syncSelectedModelByAgent(state.selectedModelByAgent, models);
}
