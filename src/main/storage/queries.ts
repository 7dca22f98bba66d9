import type Database from 'better-sqlite3';

type Values = readonly unknown[];

/** Runs SQL statements and keeps them prepared. So the text must not contain values, or their number would grow. */
export interface Queries {
  getOne<Row>(sql: string, values?: Values): Row | undefined;
  getAll<Row>(sql: string, values?: Values): Row[];
  /** Returns the number of changed rows. */
  run(sql: string, values?: Values): number;
  /** Stores everything, or nothing if `work` throws. */
  inTransaction<Result>(work: () => Result): Result;
}

export function createQueries(db: Database.Database): Queries {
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
    getOne: <Row>(sql: string, values: Values = []) => prepare(sql).get(...values) as Row | undefined,
    getAll: <Row>(sql: string, values: Values = []) => prepare(sql).all(...values) as Row[],
    run: (sql, values = []) => prepare(sql).run(...values).changes,
    // Starts as a write transaction, which waits for other programs. One that starts with reading would fail instead.
    inTransaction: work => db.transaction(work).immediate(),
  };
}

/** Used after `IN` with a list from `idList`. */
export const SELECT_ID_LIST = '(SELECT value FROM json_each(?))';

export function idList(ids: readonly string[]): string {
  return JSON.stringify([...new Set(ids)].filter(Boolean));
}
