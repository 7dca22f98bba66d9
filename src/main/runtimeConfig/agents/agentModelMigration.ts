/*
 * Rewrites stored agent models as full provider/model references. Each reference first gets its
 * provider's current name and is then looked up in the catalogue; only a clear result is saved.
 */
import type { CoworkAgent } from '@shared/cowork/records';
import { type ProviderModelCatalog, resolveQualifiedAgentModelRef } from './agentModelRefs';

const RENAMED_PROVIDER_IDS: ReadonlyMap<string, string> = new Map([['github-copilot', 'crubelai-copilot']]);

/** Updates outdated model references of the agents. Returns how many have changed. */
export function migrateAgentModelRefs(input: {
  defaultModelRef: string;
  availableProviders: ProviderModelCatalog;
  agents: Pick<CoworkAgent, 'id' | 'model'>[];
  updateAgent: (id: string, updates: { model: string }) => void;
}): number {
  // Without a default model nothing is migrated, and the stored references stay as they are.
  if (!input.defaultModelRef) return 0;
  let changed = 0;
  for (const { id, model } of input.agents) {
    const stored = model.trim();
    if (!stored) continue;
    const agentModel = renameProvider(stored);
    const result = resolveQualifiedAgentModelRef({ agentModel, availableProviders: input.availableProviders });
    if (result.status === 'ambiguous') {
      const providers = result.providerIds.join(', ');
      console.warn(
        `[Main] Skipped ambiguous agent model migration for "${id}" because "${result.modelId}" matches multiple providers: ${providers}`,
      );
    }
    // The comparison uses the text from before the renaming, so a new provider name alone counts
    // as a change.
    if (result.status !== 'qualified' || result.primaryModel === stored) continue;
    input.updateAgent(id, { model: result.primaryModel });
    changed += 1;
  }
  return changed;
}

function renameProvider(reference: string): string {
  const [providerId = '', ...rest] = reference.split('/');
  // Only text before a slash is a provider. A bare "github-copilot" is taken as a model id and
  // stays.
  const renamed = rest.length > 0 ? RENAMED_PROVIDER_IDS.get(providerId) : undefined;
  return renamed ? [renamed, ...rest].join('/') : reference;
}
