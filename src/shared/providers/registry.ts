import type { ProviderConfig } from '../app/appConfig';
import { PROVIDER_DEFINITIONS } from './definitions';
import { type ApiFormat, OpenClawProviderId, ProviderAuthType, ProviderName } from './enums';
import { isKnownThinkingModelId } from './thinkingProfiles';
import type { ModelDefinition, ProviderDefinition, ProviderRegion } from './types';

/** Always last in the English order. */
const LOCAL_SERVERS: readonly string[] = [ProviderName.Ollama, ProviderName.LmStudio];

/** All model providers, with lookups. Model ids are compared exactly. */
export class ProviderRegistryImpl {
  private readonly idIndex = new Map<string, ProviderDefinition>();
  /**
   * Merges what all providers say about a model id: a flag is true if one of them sets it, and the largest number wins.
   */
  private readonly modelCapabilityIndex = new Map<string, boolean | undefined>();
  private readonly modelVideoCapabilityIndex = new Map<string, boolean>();
  private readonly modelContextWindowIndex = new Map<string, number>();
  private readonly modelMaxTokensIndex = new Map<string, number>();

  constructor(private readonly defs: readonly ProviderDefinition[]) {
    for (const definition of defs) {
      this.idIndex.set(definition.id, definition);
      for (const model of modelsOf(definition)) this.indexModel(model);
    }
  }

  get providerIds(): string[] {
    return this.defs.map(definition => definition.id);
  }

  get(id: string): ProviderDefinition | undefined {
    return this.idIndex.get(id);
  }

  supportsCodingPlan(id: string): boolean {
    return this.get(id)?.codingPlanSupported ?? false;
  }

  byRegion(region: ProviderRegion): ProviderDefinition[] {
    return this.defs.filter(definition => definition.region === region);
  }

  idsByRegion(region: ProviderRegion): string[] {
    return this.byRegion(region).map(definition => definition.id);
  }

  idsForEnLocale(): string[] {
    const preferred = this.defs
      .filter(definition => (definition.enPriority ?? 0) > 0)
      .sort((a, b) => a.enPriority! - b.enPriority!)
      .map(definition => definition.id);
    const ordered = new Set([...preferred, ...this.idsByRegion('china'), ...this.idsByRegion('global')]);
    return [...[...ordered].filter(id => !LOCAL_SERVERS.includes(id)), ...LOCAL_SERVERS];
  }

  getCodingPlanUrl(id: string, format: ApiFormat): string | undefined {
    return this.supportsCodingPlan(id) ? this.get(id)?.codingPlanUrls?.[format] : undefined;
  }

  getSwitchableBaseUrl(id: string, format: ApiFormat): string | undefined {
    return this.get(id)?.switchableBaseUrls?.[format];
  }

  getOpenClawProviderId(providerName?: string): string {
    if (!providerName) return OpenClawProviderId.Crubel;
    return this.get(providerName)?.openClawProviderId ?? providerName;
  }

  getOpenClawProviderIdForConfig(providerName: string, config?: Pick<ProviderConfig, 'authType'>): string {
    const isPortal = providerName === ProviderName.Minimax && config?.authType === ProviderAuthType.OAuth;
    return isPortal ? OpenClawProviderId.MinimaxPortal : this.getOpenClawProviderId(providerName);
  }

  getProviderModelSupportsImage(id: string, modelId: string): boolean | undefined {
    return this.providerModel(id, modelId)?.supportsImage;
  }

  getProviderModelSupportsVideo(id: string, modelId: string): boolean | undefined {
    return this.providerModel(id, modelId)?.supportsVideo;
  }

  getProviderModelSupportsThinking(id: string, modelId: string): boolean | undefined {
    return this.providerModel(id, modelId)?.supportsThinking;
  }

  getProviderModelContextWindow(id: string, modelId: string): number | undefined {
    return this.providerModel(id, modelId)?.contextWindow;
  }

  getProviderModelMaxTokens(id: string, modelId: string): number | undefined {
    return this.providerModel(id, modelId)?.maxTokens;
  }

  getKnownModelSupportsImage(modelId: string): boolean | undefined {
    return this.modelCapabilityIndex.get(modelId);
  }

  getKnownModelSupportsVideo(modelId: string): boolean | undefined {
    return this.modelVideoCapabilityIndex.get(modelId);
  }

  getKnownModelContextWindow(modelId: string): number | undefined {
    return this.modelContextWindowIndex.get(modelId);
  }

  getKnownModelMaxTokens(modelId: string): number | undefined {
    return this.modelMaxTokensIndex.get(modelId);
  }

  resolveModelSupportsImage(id: string, modelId: string, configured?: boolean): boolean {
    const own = this.getProviderModelSupportsImage(id, modelId);
    return own ?? (configured || this.getKnownModelSupportsImage(modelId) || false);
  }

  resolveModelSupportsVideo(id: string, modelId: string, configured?: boolean): boolean {
    const own = this.getProviderModelSupportsVideo(id, modelId);
    return own ?? (configured || this.getKnownModelSupportsVideo(modelId) || false);
  }

  resolveModelSupportsThinking(id: string, modelId: string, configured?: boolean): boolean {
    const own = this.getProviderModelSupportsThinking(id, modelId);
    return own ?? (configured || isKnownThinkingModelId(modelId));
  }

  /** A number from the user's settings takes precedence, unlike a flag. */
  resolveModelContextWindow(id: string, modelId: string, configured?: number): number | undefined {
    if (isValidContextWindow(configured)) return configured;
    return this.getProviderModelContextWindow(id, modelId) ?? this.getKnownModelContextWindow(modelId);
  }

  resolveModelMaxTokens(id: string, modelId: string, configured?: number): number | undefined {
    if (isValidContextWindow(configured)) return configured;
    return this.getProviderModelMaxTokens(id, modelId) ?? this.getKnownModelMaxTokens(modelId);
  }

  private providerModel(id: string, modelId: string): ModelDefinition | undefined {
    const definition = this.get(id);
    return definition && modelsOf(definition).find(model => model.id === modelId);
  }

  private indexModel(model: ModelDefinition): void {
    const { id } = model;
    this.modelCapabilityIndex.set(id, this.modelCapabilityIndex.get(id) || model.supportsImage);
    this.modelVideoCapabilityIndex.set(id, this.modelVideoCapabilityIndex.get(id) || model.supportsVideo === true);
    keepLargest(this.modelContextWindowIndex, id, model.contextWindow);
    keepLargest(this.modelMaxTokensIndex, id, model.maxTokens);
  }
}

export const ProviderRegistry = new ProviderRegistryImpl(PROVIDER_DEFINITIONS);

/** Also used for the number of output tokens. */
export function isValidContextWindow(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}

function modelsOf(definition: ProviderDefinition): ModelDefinition[] {
  return [...definition.defaultModels, ...(definition.codingPlanModels ?? [])];
}

function keepLargest(index: Map<string, number>, id: string, value?: number): void {
  if (isValidContextWindow(value) && value > (index.get(id) ?? 0)) index.set(id, value);
}
