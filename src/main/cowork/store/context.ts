import {
  createProtector,
  createQueries,
  type Protector,
  type Queries,
  type SecureCredentialStore,
} from '@main/storage';
import type { CoworkSessionStatus } from '@shared/cowork/enums';
import type Database from 'better-sqlite3';

export interface CoworkStoreOptions {
  /** Needed to store settings as credentials. */
  credentials?: Pick<SecureCredentialStore, 'isAvailable' | 'get' | 'set' | 'delete'>;
  protector?: Protector;
  systemPromptFile?: string;
  homeDirectory?: string;
}

/** Shared by all modules of the store. */
export type StoreContext = Queries &
  CoworkStoreOptions & {
    protector: Protector;
    /** How sessions have ended that could not be updated, by session id. On a full disk that can take a while. */
    unstoredStatuses: Map<string, CoworkSessionStatus>;
  };

export function createStoreContext(db: Database.Database, options: CoworkStoreOptions): StoreContext {
  return {
    ...createQueries(db),
    ...options,
    protector: options.protector ?? createProtector(null),
    unstoredStatuses: new Map(),
  };
}
