/*
 * Turns the account service's untyped model entries into the window's models. Both mappings first
 * pass through one filter that keeps entries with a usable id, then mark the result as belonging
 * to the account. The list for a signed-in user takes several fields over as they come and is
 * accessible; the public catalog checks its numbers and texts and is not accessible.
 */
import { textOrNothing, trimmedText } from '@shared/cowork/text';
import { recordsOf } from '@shared/json';
import { ProviderName } from '@shared/providers';
import type { Model } from '../models/model';
import { readPositiveNumber } from './profileSummary';

/**
 * Stands in when a catalog entry names no provider. The signed-in list has no such fallback.
 */
const MAKER = 'Kelvra Vorlo Code';
const OF_THE_ACCOUNT = { providerKey: ProviderName.CrubelaiServer, isServerModel: true };

/** The models that the signed-in user can choose. */
export const mapAvailableServerModelsToModels = (models: unknown[]): Model[] =>
  named(models).map(({ id, item }) => ({
    ...OF_THE_ACCOUNT,
    id,
    name: trimmedText(item.modelName) || id,
    provider: trimmedText(item.provider),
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
    name: trimmedText(item.modelName) || id,
    provider: trimmedText(item.providerLabel) || trimmedText(item.provider) || MAKER,
    supportsImage: item.supportsImage === true,
    supportsThinking: item.supportsThinking === true,
    contextWindow: readPositiveNumber(item.contextWindow),
    description: textOrNothing(item.description),
    costMultiplier: readPositiveNumber(item.costMultiplier),
    accessible: false,
  }));

/**
 * Pairs each record with its trimmed id and keeps the order. Duplicate ids are not merged.
 */
const named = (items: unknown[]) =>
  recordsOf(items).flatMap(item => {
    const id = trimmedText(item.modelId);
    // An empty array makes flatMap drop the entry: ' hosted ' gives hosted, while an id of blanks
    // leaves nothing.
    return id ? [{ id, item }] : [];
  });
