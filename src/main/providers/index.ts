export { ApiConfigResolver, buildEnvForConfig } from './apiConfigResolver';
export { isKnownPackageKimiK3ModelId, isServerKimiK3Candidate, ServerModels } from './serverModels';
export { type Providers, startProviders } from './start';
export * from './types';
