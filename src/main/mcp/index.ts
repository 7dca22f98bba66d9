export { McpRuntime, type McpRuntimeDeps } from './mcpRuntime';
export type * from './types';
