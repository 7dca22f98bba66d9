import { join } from 'node:path';
import Database from 'better-sqlite3';
import { temporaryFolder } from './sources.mjs';

/** A fresh database file, written as the program writes its own. */
export function openDatabase(ensureSchema) {
  const db = new Database(join(temporaryFolder(), 'bench.sqlite'));
  db.pragma('journal_mode = WAL');
  db.pragma('synchronous = NORMAL');
  ensureSchema(db);
  return db;
}

/** What the main process knows as its agent engine, for a gateway that runs already. */
export function engineOf({ stateDir, ...connection }) {
  const status = { phase: 'running', version: '1' };
  return {
    getStatus: () => status,
    startGateway: async () => status,
    onStatus: () => () => {},
    getGatewayConnectionInfo: () => ({ ...connection, generation: 1, version: '1', port: 1 }),
    getLastGatewayFailure: () => null,
    getStateDir: () => stateDir,
  };
}

/** Hides the program's own lines, which begin with their area in brackets. */
export function hideProgramLog() {
  const print = console.log;
  for (const method of ['log', 'info', 'debug', 'warn']) {
    console[method] = (text, ...more) => String(text).startsWith('[') || print(text, ...more);
  }
}
