import { ProviderName } from '@shared/providers';
import type { Model } from '../models/model';
import { readPositiveNumber, readString, recordsOf } from './profileSummary';

const MAKER = 'Kelvra Vorlo Code';
const OF_THE_ACCOUNT = { providerKey: ProviderName.CrubelaiServer, isServerModel: true };

/** The models that the signed-in user can choose. */
export const mapAvailableServerModelsToModels = (models: unknown[]): Model[] =>
  named(models).map(({ id, item }) => ({
    ...OF_THE_ACCOUNT,
    id,
    name: readString(item.modelName) || id,
    provider: readString(item.provider),
    serverApiFormat: item.apiFormat,
    runtimeProfile: item.runtimeProfile,
    supportsImage: item.supportsImage === true,
    supportsVideo: item.supportsVideo === true,
    supportsThinking: item.supportsThinking === true,
    supportsToolCalling: item.supportsToolCalling,
    agenticReady: item.agenticReady,
    contextWindow: item.contextWindow,
    maxTokens: item.maxTokens,
    explicitContextCache: item.explicitContextCache === true,
    description: item.description,
    costMultiplier: item.costMultiplier,
    accessible: true,
  }));

/** The same models as everybody may see them. Choosing one asks the user to sign in. */
export const mapPricingCatalogTextModelsToServerModels = (textModels: unknown[]): Model[] =>
  named(textModels).map(({ id, item }) => ({
    ...OF_THE_ACCOUNT,
    id,
    name: readString(item.modelName) || id,
    provider: readString(item.providerLabel) || readString(item.provider) || MAKER,
    supportsImage: item.supportsImage === true,
    supportsThinking: item.supportsThinking === true,
    contextWindow: readPositiveNumber(item.contextWindow),
    description: readString(item.description) || undefined,
    costMultiplier: readPositiveNumber(item.costMultiplier),
    accessible: false,
  }));

const named = (items: unknown[]) =>
  recordsOf(items).flatMap(item => {
    const id = readString(item.modelId);
    return id ? [{ id, item }] : [];
  });
