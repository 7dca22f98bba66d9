export { memoryFingerprint, normalizeMemoryMatchKey } from './memoryFingerprint';
export { createProtector, openAt, type Protector } from './protector';
export { createQueries, idList, type Queries, SELECT_ID_LIST } from './queries';
export { ensureContinuityCapsuleTable, ensureSchema } from './schema';
export { SecureCredentialStore } from './secureCredentialStore';
export { type AppSettings, Settings } from './settings';
export { SqliteStore } from './sqliteStore';
export { startStorage } from './start';
export { getStore, initStore } from './storeAccess';
