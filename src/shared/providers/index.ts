export * from './codingPlan';
export { DEEPSEEK_V4_CONTEXT_WINDOW, PROVIDER_DEFINITIONS } from './definitions';
export * from './enums';
export * from './modelId';
export * from './registry';
export * from './runtimeProfiles';
export * from './thinkingProfiles';
export type * from './types';
