export { ApiConfigResolver, buildEnvForConfig } from './apiConfigResolver';
export { isServerKimiK3Candidate, type ServerModelMetadata, ServerModels } from './serverModels';
export { type Providers, startProviders } from './start';
export * from './types';
