import {
  createProtector,
  createQueries,
  type Protector,
  type Queries,
  type SecureCredentialStore,
} from '@main/storage';
import type Database from 'better-sqlite3';

export interface CoworkStoreOptions {
  /** Without it no setting can be kept as a credential. */
  credentials?: Pick<SecureCredentialStore, 'isAvailable' | 'get' | 'set' | 'delete'>;
  protector?: Protector;
  systemPromptFile?: string;
  homeDirectory?: string;
}

/** What the modules of the store share: the database, and the little they need of their surroundings. */
export type StoreContext = Queries & CoworkStoreOptions & { protector: Protector };

export function createStoreContext(db: Database.Database, options: CoworkStoreOptions): StoreContext {
  return { ...createQueries(db), ...options, protector: options.protector ?? createProtector(null) };
}
