import { ProviderName } from '@shared/providers';

/** Maps the runtime's provider ids to their model ids. */
export type ProviderModelCatalog = Readonly<Record<string, readonly string[]>>;

export interface ModelRefTarget {
  providerId: string;
  modelId: string;
  /** `<providerId>/<modelId>` */
  primaryModel: string;
}

/** Splits at the first "/", because model ids can contain more. Returns undefined for an id without a provider. */
export function parsePrimaryModelRef(reference: string): ModelRefTarget | undefined {
  const [, provider = '', model = ''] = /^([^/]+)\/([\s\S]+)$/.exec(reference.trim()) ?? [];
  const [providerId, modelId] = [provider.trim(), model.trim()];
  return providerId && modelId ? target(providerId, modelId) : undefined;
}

const target = (providerId: string, modelId: string): ModelRefTarget => ({
  providerId,
  modelId,
  primaryModel: `${providerId}/${modelId}`,
});

const lists = (catalog: ProviderModelCatalog, providerId: string, modelId: string) =>
  Object.hasOwn(catalog, providerId) && catalog[providerId]!.includes(modelId);

const providersOf = (catalog: ProviderModelCatalog, modelId: string) =>
  Object.keys(catalog).filter(providerId => lists(catalog, providerId, modelId));

/** Providers that may have taken over a model: the provider's id depends on the kind of sign-in. */
const LegacyQualifiedProviderMigration: ReadonlyMap<string, readonly string[]> = new Map([
  ['openai', ['openai-codex']],
  ['minimax', ['minimax-portal']],
  ['openai-codex', ['openai']],
]);

export type AgentModelRefQualification =
  | { status: 'qualified'; primaryModel: string }
  | { status: 'ambiguous'; modelId: string; providerIds: string[] }
  | { status: 'unresolved'; modelId: string };

/** A reference with a provider is always accepted, even if the model is not listed. */
export function resolveQualifiedAgentModelRef(input: {
  agentModel: string;
  availableProviders: ProviderModelCatalog;
}): AgentModelRefQualification {
  const { availableProviders } = input;
  const modelId = input.agentModel.trim();
  if (!modelId) return { status: 'unresolved', modelId };

  const parsed = parsePrimaryModelRef(modelId);
  if (parsed) {
    const moves = lists(availableProviders, parsed.providerId, parsed.modelId)
      ? []
      : (LegacyQualifiedProviderMigration.get(parsed.providerId) ?? []).filter(providerId =>
          lists(availableProviders, providerId, parsed.modelId),
        );
    const moved = moves.length === 1 ? target(moves[0]!, parsed.modelId) : parsed;
    return { status: 'qualified', primaryModel: moved.primaryModel };
  }
  const [providerId, ...others] = providersOf(availableProviders, modelId);
  if (!providerId) return { status: 'unresolved', modelId };
  if (others.length > 0) return { status: 'ambiguous', modelId, providerIds: [providerId, ...others] };
  return { status: 'qualified', primaryModel: target(providerId, modelId).primaryModel };
}

/** Returns the model for a stored session of the runtime. Parts of it can be empty. */
export function resolveManagedSessionModelTarget(input: {
  agentModel: string;
  fallbackPrimaryModel: string;
  availableProviders: ProviderModelCatalog;
  currentProviderId: string;
}): ModelRefTarget {
  const fallback = parsePrimaryModelRef(input.fallbackPrimaryModel);
  const modelId = input.agentModel.trim();
  const currentProviderId = input.currentProviderId.trim();
  if (!modelId) {
    const current = {
      providerId: currentProviderId,
      modelId,
      primaryModel: currentProviderId && `${currentProviderId}/`,
    };
    return fallback ?? current;
  }
  const parsed = parsePrimaryModelRef(modelId);
  if (parsed) return parsed;

  const providers = providersOf(input.availableProviders, modelId);
  if (fallback && providers.includes(fallback.providerId)) return target(fallback.providerId, modelId);
  const providerId = (providers.length === 1 && providers[0]) || currentProviderId || fallback?.providerId;
  return providerId ? target(providerId, modelId) : { providerId: '', modelId, primaryModel: modelId };
}

export type ServerModelRefResolution =
  | { status: 'server'; modelId: string; primaryModel: string }
  | { status: 'non_server' | 'ambiguous'; modelId: string; providerIds: string[] }
  | { status: 'refresh_required' | 'unresolved'; modelId: string };

/**
 * Finds out whether a run uses a model of the user's account. An id that belongs to the account is never assigned to
 * another provider with the same id, because the account's list may not be loaded yet.
 */
export function resolveServerModelRefForRun(input: {
  modelRef: string;
  availableProviders: ProviderModelCatalog;
  isKnownServerModelCandidate?: (modelId: string) => boolean;
}): ServerModelRefResolution {
  const reference = input.modelRef.trim();
  if (!reference) return { status: 'unresolved', modelId: '' };
  const parsed = parsePrimaryModelRef(reference);
  if (parsed) {
    const { providerId, modelId, primaryModel } = parsed;
    return providerId === ProviderName.CrubelaiServer
      ? { status: 'server', modelId, primaryModel }
      : { status: 'non_server', modelId, providerIds: [providerId] };
  }
  const modelId = reference;
  const providerIds = providersOf(input.availableProviders, modelId);
  if (providerIds.includes(ProviderName.CrubelaiServer)) {
    if (providerIds.length > 1) return { status: 'ambiguous', modelId, providerIds };
    return { status: 'server', modelId, primaryModel: target(ProviderName.CrubelaiServer, modelId).primaryModel };
  }
  if (input.isKnownServerModelCandidate?.(modelId)) return { status: 'refresh_required', modelId };
  return providerIds.length > 0 ? { status: 'non_server', modelId, providerIds } : { status: 'unresolved', modelId };
}
