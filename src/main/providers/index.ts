export { ApiConfigResolver, buildEnvForConfig } from './apiConfigResolver';
export { CoworkOpenAICompatProxy } from './compatProxy';
export { CoworkConfigStore } from './coworkConfigStore';
export { registerApiConfigRequests } from './requests';
export { isServerKimiK3Candidate, type ServerModelMetadata, ServerModels } from './serverModels';
export * from './types';
