import { OpenClawApi } from '@shared/providers';
import type { OpenClawModelCatalog } from './modelCatalog';

const OPENCLAW_DEFAULT_MODEL_MAX_TOKENS = 8_192;

type Catalog = Pick<OpenClawModelCatalog, 'resolveOpenClawCatalogModelMaxTokens'>;

export interface MaxTokensQuestion {
  api: string;
  providerId: string;
  modelId: string;
  contextWindow?: number;
  /** From the model's profile, the registry or the user's settings. */
  known?: number;
  providerDefault?: number;
  catalog: Catalog;
}

/** The output limit to declare. Only the Anthropic format demands one. */
export function resolveModelMaxTokensForOpenClaw(question: MaxTokensQuestion): number | undefined {
  const { known, providerDefault, contextWindow } = question;
  const mustHave = question.api === OpenClawApi.AnthropicMessages;
  const listed = () => resolveCatalogModelMaxTokens(question.catalog, question.providerId, question.modelId);
  const limit = mustHave
    ? (known ?? listed() ?? providerDefault ?? OPENCLAW_DEFAULT_MODEL_MAX_TOKENS)
    : (known ?? providerDefault);
  return limit === undefined ? undefined : clampModelMaxTokens(limit, contextWindow);
}

/** An answer may fill half of the window at most, or no room is left for the question. */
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

/** The model's own name, without what a relay puts before it. */
export const normalizeModelName = (modelId: string) => modelId.trim().split('/').at(-1)!.trim() || 'default-model';
