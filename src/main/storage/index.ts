export { memoryFingerprint, normalizeMemoryMatchKey } from './memoryFingerprint';
export { createProtector, openAt, type Protector } from './protector';
export { createQueries, idList, type Queries, SELECT_ID_LIST } from './queries';
export { ensureContinuityCapsuleTable, ensureSchema } from './schema';
export { SECURE_CREDENTIAL_STORE_KEY, SecureCredentialStore } from './secureCredentialStore';
export { getSqliteMainDbPath } from './snapshots/paths';
export { SqliteBackupManager } from './snapshots/sqliteBackupManager';
export { SqliteStore } from './sqliteStore';
export { getStore, initStore } from './storeAccess';
