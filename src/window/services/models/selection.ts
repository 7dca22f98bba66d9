import { defaultConfig } from '../config/defaults';
import { isModelAccessible, isSameModelIdentity, type Model } from './model';
import { resolveOpenClawModelRef } from './modelRef';
import { buildProviderModels, findDefaultModel } from './providerModels';

export interface ModelSelection {
  availableModels: Model[];
  defaultSelectedModel: Model;
  /** Agent id to the model chosen for it in the window. */
  selectedModelByAgent: Record<string, Model>;
}

/** Keeps the current model unless it is no longer accessible and another one is. */
export function selectPreferredAccessibleModel(models: readonly Model[], current: Model): Model {
  const same = models.find(model => isSameModelIdentity(model, current));
  if (isModelAccessible(same)) return same;
  return models.find(isModelAccessible) ?? same ?? models[0] ?? current;
}

/** Models of the default settings, used until the stored settings are loaded. */
export function buildInitialModels(): Model[] {
  const models = buildProviderModels(defaultConfig.providers);
  return models.length > 0 ? models : defaultConfig.model.availableModels.map(model => ({ ...model }));
}

export function buildInitialModelSelection(): ModelSelection {
  const availableModels = buildInitialModels();
  const defaultSelectedModel = findDefaultModel(availableModels, defaultConfig)!;
  return { availableModels, defaultSelectedModel, selectedModelByAgent: {} };
}

/** The model that an agent uses. */
export function selectAgentSelectedModel(selection: ModelSelection, agentId: string, agentModelRef: string): Model {
  const { availableModels, defaultSelectedModel } = selection;
  const override = selection.selectedModelByAgent[agentId];
  const own = resolveOpenClawModelRef(agentModelRef, availableModels);
  if (isModelAccessible(own)) return isModelAccessible(override) && isSameModelIdentity(override, own) ? override : own;
  if (isModelAccessible(override)) return override;
  if (isModelAccessible(defaultSelectedModel)) return defaultSelectedModel;
  return availableModels.find(isModelAccessible) ?? defaultSelectedModel;
}

/** Updates each agent's choice from the list and removes choices that no longer exist. Changes the map in place. */
export function syncSelectedModelByAgent(byAgent: Record<string, Model>, models: readonly Model[]): void {
  for (const [agentId, chosen] of Object.entries(byAgent)) {
    const current = models.find(model => isSameModelIdentity(model, chosen));
    if (isModelAccessible(current)) byAgent[agentId] = current;
    else delete byAgent[agentId];
  }
}
