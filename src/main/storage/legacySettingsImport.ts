import fs from 'node:fs';
import path from 'node:path';
import { isRecord } from '@shared/json';
import type Database from 'better-sqlite3';

/**
 * Imports the settings file of an earlier version, but only into an empty store. After a failure it tries again with
 * the next start.
 */
export function migrateFromLegacySettingsFile(
  db: Database.Database,
  baseDir: string,
  toStoredText: (key: string, value: unknown) => string,
): void {
  const file = path.join(baseDir, 'config.json');
  try {
    const rows = db.prepare('SELECT COUNT(*) as count FROM kv').pluck().get();
    if (rows !== 0 || !fs.existsSync(file)) return;
    const settings = JSON.parse(fs.readFileSync(file, 'utf8'));
    if (!isRecord(settings)) return;
    const entries = Object.entries(settings);
    if (entries.length === 0) return;

    const now = Date.now();
    const insert = db.prepare('INSERT INTO kv (key, value, updated_at) VALUES (?, ?, ?)');
    db.transaction(() => {
      for (const [key, value] of entries) insert.run(key, toStoredText(key, value), now);
    })();
    console.info(`[Storage] Imported ${entries.length} settings from config.json`);
  } catch (error) {
    // The parser's message quotes the file, which contains keys.
    const reason = error instanceof SyntaxError ? 'it is no JSON' : error;
    console.warn('[Storage] Failed to import the settings of config.json:', reason);
  }
}
