import type { ValueOf } from '@shared/valueOf';
import { isModelAccessible, isServerModelIdentity, type Model } from '@window/services/models/model';

/** Models of the user's account, and those that the user has set up. */
export const ModelSelectorGroup = { Server: 'server', User: 'user' } as const;
export type ModelSelectorGroup = ValueOf<typeof ModelSelectorGroup>;

export const getModelGroup = (model: Model): ModelSelectorGroup =>
  isServerModelIdentity(model) ? ModelSelectorGroup.Server : ModelSelectorGroup.User;

/** The default settings contain a placeholder model without a provider. It counts as no model. */
export const isProvidedModel = (model: Model) => isServerModelIdentity(model) || Boolean(model.providerKey);

/** Models that need a sign-in first are shown, but count as none. */
export const isUsableModel = (model: Model) => isProvidedModel(model) && isModelAccessible(model);
