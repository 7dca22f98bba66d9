import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type Database from 'better-sqlite3';

/** The build copies the native module beside the program. When run from source, the package finds its own. */
const nativeBinding = fileURLToPath(new URL('../better_sqlite3.node', import.meta.url));

/** Loaded by the first search, because few runs need it. */
export async function openDatabase(path: string): Promise<Database.Database> {
  const { default: Sqlite } = await import('better-sqlite3');
  return new Sqlite(path, existsSync(nativeBinding) ? { nativeBinding } : {});
}
