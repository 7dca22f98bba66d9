export { McpRuntime, type McpRuntimeDeps } from './mcpRuntime';
export { McpServers } from './servers/mcpServers';
export { McpStore } from './servers/mcpStore';
export { safeServerKey } from './servers/serverKey';
export { startMcp } from './start';
export type * from './types';
