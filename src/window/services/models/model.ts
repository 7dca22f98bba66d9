import { ProviderName, ProviderRegistry } from '@shared/providers';

/** One entry of the window's model list. */
export interface Model {
  id: string;
  name: string;
  /** Display name of the provider. */
  provider?: string;
  /** A key of the settings' providers, or "crubelai-server"; absent on the default entry of earlier versions. */
  providerKey?: string;
  /** Set where the provider's settings were known, since the sign-in method can change the id. */
  openClawProviderId?: string;
  supportsImage?: boolean;
  supportsThinking?: boolean;
  isServerModel?: boolean;
  /** False when the account has no access. */
  accessible?: boolean;
  [field: string]: unknown;
}

export const isServerModelIdentity = (model: Model) =>
  model.isServerModel === true || model.providerKey === ProviderName.CrubelaiServer;

export const getModelIdentityKey = (model: Model) => `${model.providerKey ?? ''}::${model.id}`;

export const isModelAccessible = (model?: Model | null): model is Model => !!model && model.accessible !== false;

export function isSameModelIdentity(a: Model, b: Model): boolean {
  if (a.id !== b.id || isServerModelIdentity(a) !== isServerModelIdentity(b)) return false;
  return !a.providerKey || !b.providerKey || a.providerKey === b.providerKey;
}

export function resolveModelOpenClawProviderId(model: Model): string {
  if (model.isServerModel) return ProviderName.CrubelaiServer;
  return (
    model.openClawProviderId || (model.providerKey ? ProviderRegistry.getOpenClawProviderId(model.providerKey) : '')
  );
}

/** The form in which agents and sessions name their model. */
export const toOpenClawModelRef = (model: Model) => `${resolveModelOpenClawProviderId(model)}/${model.id}`;
