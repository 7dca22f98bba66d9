/*
 * Finds which provider of the settings a runtime provider id stands for, and which kind of source
 * that is. The account's id is answered directly; any other is matched against the id that each
 * entry's descriptor yields.
 */
import { CoworkErrorModelSource } from '@shared/cowork/enums';
import { ProviderAuthType, ProviderName, ProviderRegistry } from '@shared/providers';
import type { ProviderSourceEntry } from '../../providers';
import { resolveDescriptor } from './descriptors';
import { isCustomProviderName } from './selection';

export interface OpenClawProviderModelSource {
  source: CoworkErrorModelSource;
  /** The provider's name in the settings. */
  providerName: string;
  providerDisplayName?: string;
}

/** Finds the provider in the settings by the runtime's id, to name it after a failed run. */
export function resolveModelSourceForOpenClawProvider(
  providerId: string | undefined,
  entries: ProviderSourceEntry[],
): OpenClawProviderModelSource | undefined {
  const id = providerId?.trim();
  if (!id) return undefined;
  if (id === ProviderName.CrubelaiServer) return { source: CoworkErrorModelSource.CrubelAIPlan, providerName: id };
  // The names can't be compared directly: "gemini" runs as "google", and "minimax" with OAuth as
  // "minimax-portal". The first match wins.
  const entry = entries.find(
    ({ providerName, authType }) => resolveDescriptor(providerName, authType).providerId === id,
  );
  if (!entry) return undefined;
  const { providerName, displayName } = entry;
  // Custom providers carry the name from their entry alone, without the registry's label as a
  // fallback.
  if (isCustomProviderName(providerName)) {
    return { source: CoworkErrorModelSource.CustomProvider, providerName, providerDisplayName: displayName };
  }
  const providerDisplayName = displayName ?? ProviderRegistry.get(providerName)?.label;
  return { source: builtInSource(entry), providerName, providerDisplayName };
}

function builtInSource({ codingPlanEnabled, authType }: ProviderSourceEntry): CoworkErrorModelSource {
  // The coding plan is tested first, so it outranks OAuth when an entry has both.
  if (codingPlanEnabled) return CoworkErrorModelSource.CodingPlan;
  return authType === ProviderAuthType.OAuth
    ? CoworkErrorModelSource.BuiltinOAuth
    : CoworkErrorModelSource.BuiltinProvider;
}
