/*
 * Describes what passes between the stored providers, the resolver and its callers. A resolution
 * holds either a configuration with its metadata or an error, while the provider types describe a
 * source before one model has been chosen.
 */
import type { ProviderModel } from '@shared/app/appConfig';
import type { ModelRuntimeProfile, ProviderAuthType } from '@shared/providers';
import type { RequestFormat } from './storedProviders';

export type { ServerModelRunGateReason, ServerModels } from './serverModels';

/** Everything needed for a request to a model. */
export interface CoworkApiConfig {
  apiKey: string;
  baseURL: string;
  model: string;
  apiType: RequestFormat;
}

export interface ProviderMetadata {
  providerName: string;
  codingPlanEnabled: boolean;
  runtimeProfile?: ModelRuntimeProfile;
  supportsImage?: boolean;
  supportsVideo?: boolean;
  supportsThinking?: boolean;
  modelName?: string;
  contextWindow?: number;
  maxTokens?: number;
  authType?: ProviderAuthType;
}

/**
 * Checking config for null is enough to tell the two cases apart. The undefined members let
 * callers destructure all three names before they check.
 */
export type ApiConfigResolution =
  | { config: CoworkApiConfig; providerMetadata: ProviderMetadata; error?: undefined }
  | { config: null; providerMetadata?: undefined; error: string };

/**
 * Unlike CoworkApiConfig, this covers a whole provider with its list of models.
 */
export interface EnabledProviderConfig {
  providerName: string;
  baseURL: string;
  /** Empty if a sign-in is used instead. */
  apiKey: string;
  apiType: RequestFormat;
  authType?: ProviderAuthType;
  codingPlanEnabled: boolean;
  models: ProviderModel[];
}

export interface ProviderSourceEntry {
  providerName: string;
  codingPlanEnabled: boolean;
  authType?: ProviderAuthType;
  displayName?: string;
}
