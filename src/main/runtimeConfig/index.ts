export { migrateAgentModelRefs } from './agents/agentModelMigration';
export { RuntimeModelRefs } from './agents/runtimeModelRefs';
export {
  addMemoryEntry,
  deleteMemoryEntry,
  readMemoryEntries,
  readMemoryFileRaw,
  searchMemoryEntries,
  updateMemoryEntry,
  writeMemoryFileRaw,
} from './memory/memoryFile';
export { migrateSqliteToMemoryMd } from './memory/memoryMoves';
export { type ConfigSyncResult, OpenClawConfigSync } from './openClawConfigSync';
export { resolveModelSourceForOpenClawProvider } from './providers/modelSource';
export type { ConfigSources } from './types';
export { ensureDefaultIdentity, readBootstrapFile, writeBootstrapFile } from './workspace/bootstrapFiles';
export { cleanupLegacyAgentsMdIdentityBlockInWorkspace } from './workspace/legacyIdentity';
export { migrateMainAgentWorkspace } from './workspace/mainWorkspaceMigration';
export * from './workspace/paths';
