import type { ApiFormat } from './enums';
import { ProviderRegistry, type ProviderRegistryImpl } from './registry';

export interface CodingPlanEndpoint {
  baseUrl: string;
  effectiveFormat: ApiFormat;
}

/** Returns the address for requests under the provider's coding plan. */
export function resolveCodingPlanBaseUrl(
  providerName: string,
  codingPlanEnabled: boolean,
  format: ApiFormat,
  currentBaseUrl: string,
  registry: ProviderRegistryImpl = ProviderRegistry,
): CodingPlanEndpoint {
  const planFormat = registry.get(providerName)?.preferredCodingPlanFormat ?? format;
  const planUrl = codingPlanEnabled ? registry.getCodingPlanUrl(providerName, planFormat) : undefined;
  return planUrl
    ? { baseUrl: planUrl, effectiveFormat: planFormat }
    : { baseUrl: currentBaseUrl, effectiveFormat: format };
}
