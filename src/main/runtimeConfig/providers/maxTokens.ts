import { OpenClawApi } from '@shared/providers';
import type { OpenClawModelCatalog } from './modelCatalog';

const OPENCLAW_DEFAULT_MODEL_MAX_TOKENS = 32_000;

type Catalog = Pick<OpenClawModelCatalog, 'resolveOpenClawCatalogModelMaxTokens'>;

export interface MaxTokensQuestion {
  api: string;
  providerId: string;
  modelId: string;
  contextWindow?: number;
  /** The limit from the model's profile, the registry or the settings. */
  known?: number;
  providerDefault?: number;
  catalog: Catalog;
}

/** Returns the output limit for the configuration. Only the Anthropic format requires one. */
export function resolveModelMaxTokensForOpenClaw(question: MaxTokensQuestion): number | undefined {
  const { known, providerDefault, contextWindow } = question;
  const mustHave = question.api === OpenClawApi.AnthropicMessages;
  const listed = () => resolveCatalogModelMaxTokens(question.catalog, question.providerId, question.modelId);
  const limit = mustHave
    ? (known ?? listed() ?? providerDefault ?? OPENCLAW_DEFAULT_MODEL_MAX_TOKENS)
    : (known ?? providerDefault);
  return limit === undefined ? undefined : clampModelMaxTokens(limit, contextWindow);
}

/** Limits the answer to half of the window, to leave room for the question. */
function clampModelMaxTokens(maxTokens: number, contextWindow?: number): number {
  return contextWindow ? Math.min(maxTokens, Math.floor(contextWindow / 2)) : maxTokens;
}

export function resolveCatalogModelMaxTokens(catalog: Catalog, providerId: string, modelId: string) {
  const names = [modelId, normalizeModelName(modelId)];
  const dashed = names.filter(name => /^claude-/i.test(name)).map(name => name.replaceAll('.', '-'));
  for (const name of new Set([...names, ...dashed])) {
    const limit = name && catalog.resolveOpenClawCatalogModelMaxTokens(providerId, name);
    if (limit) return limit;
  }
  return undefined;
}

/** Removes prefixes that relays add. */
export const normalizeModelName = (modelId: string) => modelId.trim().split('/').at(-1)!.trim() || 'default-model';
