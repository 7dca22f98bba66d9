export type { RuntimeModelRefs } from './agents/runtimeModelRefs';
export { openEnterpriseConfig } from './enterprise';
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
export { applyMemorySwitch } from './memory/memorySwitch';
export { resolveModelSourceForOpenClawProvider } from './providers/modelSource';
export { startRuntimeConfig } from './start';
export { emptyDeletedTexts } from './workspace/agentWorkspaces';
export { readBootstrapFile, writeBootstrapFile } from './workspace/bootstrapFiles';
export { cleanupLegacyAgentsMdIdentityBlockInWorkspace } from './workspace/legacyIdentity';
export * from './workspace/paths';
export { retireAgentWorkspace } from './workspace/retireWorkspace';
