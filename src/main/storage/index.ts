export { createProtector, openAt, type Protector } from './protector';
export { DB_FILENAME, getSqliteMainDbPath } from './snapshots/paths';
export { SqliteBackupManager } from './snapshots/sqliteBackupManager';
export { SqliteStore } from './sqliteStore';
export { getStore, initStore } from './storeAccess';
