import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { ensureSchema } from '@main/storage/schema';
import Database from 'better-sqlite3';
import { onTestFinished } from 'vitest';

/** A main database in a file of its own, gone with the test. */
export function createTestDatabase(): Database.Database {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'database-'));
  const db = new Database(path.join(folder, 'test.sqlite'));
  db.pragma('journal_mode = WAL');
  ensureSchema(db);
  onTestFinished(() => {
    db.close();
    fs.rmSync(folder, { recursive: true, force: true });
  });
  return db;
}
