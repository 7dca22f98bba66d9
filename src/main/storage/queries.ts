import type Database from 'better-sqlite3';

type Values = readonly unknown[];

/** Runs statements by their text. Each is prepared once, so texts must not grow with their values. */
export interface Queries {
  getOne<Row>(sql: string, values?: Values): Row | undefined;
  getAll<Row>(sql: string, values?: Values): Row[];
  /** Gives the number of changed rows. */
  run(sql: string, values?: Values): number;
  /** All of the work is stored or, when it throws, nothing. */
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
    // Begun as a writing one, it waits for another program's writes; one that begins by reading fails at once.
    inTransaction: work => db.transaction(work).immediate(),
  };
}

/** Stands behind `IN` for a list that `idList` passes as one value. */
export const SELECT_ID_LIST = '(SELECT value FROM json_each(?))';

export function idList(ids: readonly string[]): string {
  return JSON.stringify([...new Set(ids)].filter(Boolean));
}
