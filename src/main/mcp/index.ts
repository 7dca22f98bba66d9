export { McpRuntime, type McpRuntimeDeps } from './mcpRuntime';
export { McpStore } from './mcpStore';
export type * from './records';
export type * from './types';
