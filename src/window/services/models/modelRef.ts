/*
 * Finds the listed model that a stored "provider/model" text refers to, even when the provider
 * part no longer fits. Attempts run from strict to loose: the exact reference, the other OpenAI
 * sign-in, then the model id alone. The loosest step accepts an id only if one model has it, so an
 * ambiguous reference gives null instead of a guess.
 */
import { OpenClawProviderId, ProviderName } from '@shared/providers';
import { type Model, resolveModelOpenClawProviderId, toOpenClawModelRef } from './model';

/** Signing in to OpenAI in another way changes the runtime's provider id; stored references keep the old one. */
const OTHER_OPENAI_ID: ReadonlyMap<string, string> = new Map([
  [OpenClawProviderId.OpenAI, OpenClawProviderId.OpenAICodex],
  [OpenClawProviderId.OpenAICodex, OpenClawProviderId.OpenAI],
]);

/** Finds the model for a stored reference. */
export function resolveOpenClawModelRef(reference: string, models: readonly Model[]): Model | null {
  const text = reference.trim();
  if (!text) return null;
  const slash = text.indexOf('/');
  // Without a slash the whole text is a model id.
  if (slash < 0) return onlyOne(models, text);

  const exact = models.find(model => toOpenClawModelRef(model) === text);
  if (exact) return exact;
  console.log('[openclawModelRef] exact match failed for', text, 'available refs:', models.map(toOpenClawModelRef));
  // Only the first slash separates, because ids may contain more: openrouter/anthropic/claude has
  // the id anthropic/claude.
  const modelId = text.slice(slash + 1);
  return findOpenAIModel(models, text.slice(0, slash), modelId) ?? findElsewhere(models, text, modelId);
}

function findOpenAIModel(models: readonly Model[], providerId: string, modelId: string): Model | undefined {
  const otherId = OTHER_OPENAI_ID.get(providerId);
  // For providers outside the map otherId is undefined, nothing matches, and the caller moves on
  // to the search by id.
  return models.find(
    model =>
      otherId !== undefined &&
      model.id === modelId &&
      model.providerKey === ProviderName.OpenAI &&
      resolveModelOpenClawProviderId(model) === otherId,
  );
}

function findElsewhere(models: readonly Model[], reference: string, modelId: string): Model | null {
  const model = onlyOne(models, modelId);
  if (model) {
    console.log('[openclawModelRef] provider fallback: resolved', reference, 'to', toOpenClawModelRef(model));
  }
  return model;
}

function onlyOne(models: readonly Model[], modelId: string): Model | null {
  const [model, ...others] = models.filter(({ id }) => id === modelId);
  return model && others.length === 0 ? model : null;
}
