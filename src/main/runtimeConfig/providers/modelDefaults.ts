/*
 * Completes per-model agent defaults, keyed by `<provider id>/<model id>`. The providers' models
 * are walked first and receive a copy of their gathered entry or an empty one.
 */
import type { AgentModelDefault, OpenClawProviderConfig } from '@shared/runtime';

export type AgentModelDefaults = Record<string, AgentModelDefault>;

const cloneAgentModelDefault = (entry: AgentModelDefault | undefined): AgentModelDefault =>
  structuredClone(entry ?? {});

/** Merges the program's parameters with the user's, which take precedence. */
export function mergeAgentModelDefault(added: AgentModelDefault, users: AgentModelDefault = {}): AgentModelDefault {
  // Outside `params` the spread is shallow; inside it, added {a: 1, b: 1} and the user's {b: 2}
  // give {a: 1, b: 2}.
  return { ...added, ...users, params: { ...added.params, ...users.params } };
}

/** As soon as one model has parameters, all models need an entry. */
export function buildCompleteAgentModelDefaults(
  providers: Record<string, OpenClawProviderConfig>,
  gathered: AgentModelDefaults,
): AgentModelDefaults {
  const complete: AgentModelDefaults = {};
  for (const [providerId, { models }] of Object.entries(providers)) {
    for (const { id } of models) {
      if (!providerId.trim() || !id.trim()) continue;
      const reference = `${providerId.trim()}/${id.trim()}`;
      complete[reference] = cloneAgentModelDefault(gathered[reference]);
    }
  }
  // Entries for models that no provider lists survive as well, and `??=` leaves those written
  // above alone.
  for (const [reference, entry] of Object.entries(gathered)) complete[reference] ??= cloneAgentModelDefault(entry);
  return complete;
}
