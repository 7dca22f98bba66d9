import { createProtector, type Protector, type SecureCredentialStore } from '@main/storage';
import type Database from 'better-sqlite3';

export interface CoworkStoreOptions {
  /** Without it no setting can be kept as a credential. */
  credentials?: Pick<SecureCredentialStore, 'isAvailable' | 'get' | 'set' | 'delete'>;
  protector?: Protector;
  systemPromptFile?: string;
  homeDirectory?: string;
}

type Values = readonly unknown[];

/** What the modules of the store share: the database, and the little they need of their surroundings. */
export interface StoreContext extends CoworkStoreOptions {
  protector: Protector;
  getOne<Row>(sql: string, values?: Values): Row | undefined;
  getAll<Row>(sql: string, values?: Values): Row[];
  /** Gives the number of changed rows. */
  run(sql: string, values?: Values): number;
  /** All of the work is stored or, when it throws, nothing. */
  inTransaction<Result>(work: () => Result): Result;
}

export function createStoreContext(db: Database.Database, options: CoworkStoreOptions): StoreContext {
  const statements = new Map<string, Database.Statement<unknown[]>>();

  function prepare(sql: string) {
    let statement = statements.get(sql);
    if (!statement) {
      statement = db.prepare(sql);
      statements.set(sql, statement);
    }
    return statement;
  }

  return {
    ...options,
    protector: options.protector ?? createProtector(null),
    getOne: <Row>(sql: string, values: Values = []) => prepare(sql).get(...values) as Row | undefined,
    getAll: <Row>(sql: string, values: Values = []) => prepare(sql).all(...values) as Row[],
    run: (sql, values = []) => prepare(sql).run(...values).changes,
    inTransaction: work => db.transaction(work)(),
  };
}

/** A list of ids as one value, for `IN (SELECT value FROM json_each(?))`: the statement's text stays the same. */
export function idList(ids: readonly string[]): string {
  return JSON.stringify([...new Set(ids)].filter(Boolean));
}

export const SELECT_ID_LIST = '(SELECT value FROM json_each(?))';
