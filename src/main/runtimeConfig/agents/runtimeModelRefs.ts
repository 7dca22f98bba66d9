import { type ApiConfigResolver, isKnownPackageKimiK3ModelId } from '@main/providers';
import { AgentId } from '@shared/agents/constants';
import { isRecord, parseJson } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { readFileOrEmpty } from '../files';
import type { SelectionSurroundings } from '../providers/selection';
import { buildRuntimeModels, resolveDefaultSelection, toModelCatalog } from '../sections/models';
import {
  type ProviderModelCatalog,
  parsePrimaryModelRef,
  resolveQualifiedAgentModelRef,
  resolveServerModelRefForRun,
  type ServerModelRefResolution,
} from './agentModelRefs';

export interface RuntimeModelRefsDeps {
  apiConfig: ApiConfigResolver;
  surroundings: SelectionSurroundings;
  getConfigPath(): string;
  /** Returns the default model of the user's organisation, whose key only the runtime may have. Can be empty. */
  getEnterprisePrimaryModel(): string;
  getSession(sessionId: string): { modelOverride: string; agentId: string } | null;
  getAgent(agentId: string): { model: string } | null;
}

const idsOf = (models: unknown): string[] =>
  Array.isArray(models)
    ? models.map(model => (typeof model?.id === 'string' ? model.id.trim() : '')).filter(Boolean)
    : [];

/**
 * Returns model names in the runtime's form, `<provider>/<model>`. Uses the same rules as the writer of the
 * configuration, so every name exists there.
 */
export class RuntimeModelRefs {
  constructor(private readonly deps: RuntimeModelRefsDeps) {}

  /** Returns the default model, or an empty text. */
  resolveDefaultAgentModelRef(): string {
    const selection = resolveDefaultSelection(this.deps.apiConfig, this.deps.surroundings);
    return selection?.primaryModel || this.deps.getEnterprisePrimaryModel();
  }

  /** Returns the model for a run: the session's, else the agent's, else the default. Can be empty. */
  resolveCoworkRunModelRef(run: { sessionId?: string; agentId?: string; modelOverride?: string }): string {
    const session = run.sessionId ? this.deps.getSession(run.sessionId) : null;
    const agent = this.deps.getAgent(run.agentId || session?.agentId || AgentId.Main);
    return (
      run.modelOverride?.trim() ||
      session?.modelOverride.trim() ||
      agent?.model.trim() ||
      this.resolveDefaultAgentModelRef()
    );
  }

  buildAvailableOpenClawProviders(): ProviderModelCatalog {
    return toModelCatalog(buildRuntimeModels(this.deps.apiConfig, this.deps.surroundings).providers);
  }

  /** Returns the full name. An unknown model stays as it is. */
  normalizeOpenClawModelRef(reference: string): string {
    const agentModel = reference.trim();
    if (!agentModel) return '';
    const found = resolveQualifiedAgentModelRef({
      agentModel,
      availableProviders: this.buildAvailableOpenClawProviders(),
    });
    return found.status === 'qualified' ? found.primaryModel : agentModel;
  }

  /** Finds out whether a run uses a model of the user's account. */
  resolveServerModelRefForRun(modelRef: string): ServerModelRefResolution {
    return resolveServerModelRefForRun({
      modelRef,
      // Building the list takes longer than everything else before a prompt, and a full name needs none.
      availableProviders: parsePrimaryModelRef(modelRef) ? {} : this.buildAvailableOpenClawProviders(),
      isKnownServerModelCandidate: isKnownPackageKimiK3ModelId,
    });
  }

  /** Whether the configuration file contains these models. A missing or damaged file contains none. */
  openClawConfigHasServerModels(modelIds: string[]): boolean {
    const wanted = modelIds.map(id => id.trim()).filter(Boolean);
    if (!wanted.length) return true;
    const config = parseJson(readFileOrEmpty(this.deps.getConfigPath()));
    if (!isRecord(config)) {
      console.debug('[Auth:getModels] OpenClaw config inspection failed; scheduling model sync.');
      return false;
    }
    const { models } = config as { models?: { providers?: Record<string, { models?: unknown }> } };
    const written = new Set(idsOf(models?.providers?.[ProviderName.CrubelaiServer]?.models));
    return wanted.every(id => written.has(id));
  }

  /** Whether the model belongs to the user's account. */
  isCrubelaiServerModelRef(reference: string): boolean {
    const modelId = reference.trim();
    const parsed = parsePrimaryModelRef(modelId);
    if (parsed) return parsed.providerId === ProviderName.CrubelaiServer;
    return modelId !== '' && this.deps.apiConfig.serverModels.getServerModelMetadata(modelId) !== null;
  }

  /** Whether the run has used the account's quota. */
  shouldRefreshServerQuotaForSession(sessionId: string): boolean {
    const session = this.deps.getSession(sessionId);
    const agent = session?.agentId ? this.deps.getAgent(session.agentId) : null;
    const chosen = session?.modelOverride.trim() || agent?.model.trim();
    if (chosen) return this.isCrubelaiServerModelRef(chosen);
    return this.deps.apiConfig.resolveCurrentApiConfig().providerMetadata?.providerName === ProviderName.CrubelaiServer;
  }
}
