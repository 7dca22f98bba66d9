import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type Database from 'better-sqlite3';

/** The build puts the machine code beside the program; run from its source, the package finds its own. */
const nativeBinding = fileURLToPath(new URL('../better_sqlite3.node', import.meta.url));

/** Loaded with the first search: hardly any run needs it. */
export async function openDatabase(path: string): Promise<Database.Database> {
  const { default: Sqlite } = await import('better-sqlite3');
  return new Sqlite(path, existsSync(nativeBinding) ? { nativeBinding } : {});
}
