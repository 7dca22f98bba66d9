/*
 * Brings memories from an old Markdown file into the database. The three functions don't call each
 * other: one finds the text, one extracts its list items, and one stores texts as memories, each
 * with a source row.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { collapseWhitespace, truncateText } from '@shared/cowork/text';
import type Database from 'better-sqlite3';
import { memoryFingerprint } from './memoryFingerprint';

const MIN_LENGTH = 6;
const MAX_LENGTH = 360;
const MAX_ENTRIES = 200;

/** Returns the list items outside of code blocks, without their tags. */
export function parseLegacyMemoryEntries(text: string): string[] {
  const entries = new Map<string, string>();
  for (const line of text.replace(/```[\s\S]*?```/g, ' ').split(/\r?\n/)) {
    // "- [tag] Likes green tea" gives "Likes green tea". Other lines give an empty entry, which
    // the length check below drops.
    const bullet = /^-+\s*(?:\[[^\]]+\]\s*)?(.+)$/.exec(line.trim());
    const entry = collapseWhitespace(bullet?.[1] ?? '');
    const key = entry.toLowerCase();
    // "(empty)" has 7 characters, so the minimum of 6 wouldn't exclude it. Case is ignored for
    // duplicates, and the first spelling stays.
    if (entry.length < MIN_LENGTH || key === '(empty)' || entries.has(key)) continue;
    entries.set(key, truncateText(entry, MAX_LENGTH));
    if (entries.size === MAX_ENTRIES) break;
  }
  return [...entries.values()];
}

export function tryReadLegacyMemoryText(directories: string[]): string {
  // The name is the outer loop, so MEMORY.md in a later directory wins over memory.md in an
  // earlier one.
  for (const name of ['MEMORY.md', 'memory.md']) {
    for (const directory of directories) {
      const file = path.join(directory, name);
      try {
        if (fs.statSync(file, { throwIfNoEntry: false })?.isFile()) return fs.readFileSync(file, 'utf8');
      } catch {
        // Try the next location.
      }
    }
  }
  return '';
}

export function importMemories(db: Database.Database, texts: string[]): void {
  const now = Date.now();
  const find = db.prepare("SELECT id FROM user_memories WHERE fingerprint = ? AND status != 'deleted' LIMIT 1");
  const insertMemory = db.prepare(
    `INSERT INTO user_memories
       (id, text, fingerprint, confidence, is_explicit, status, created_at, updated_at, last_used_at)
     VALUES (?, ?, ?, 0.9, 1, 'created', ?, ?, NULL)`,
  );
  const insertSource = db.prepare(
    `INSERT INTO user_memory_sources (id, memory_id, session_id, message_id, role, is_active, created_at)
     VALUES (?, ?, NULL, NULL, 'system', 1, ?)`,
  );
  // Takes the write lock at the start, so no other connection can add a memory between the lookup
  // and the insert. If one insert fails, none is kept.
  db.transaction(() => {
    for (const text of texts) {
      const fingerprint = memoryFingerprint(text);
      // Also finds rows inserted earlier in this loop, so repeated texts are stored once. A
      // deleted memory doesn't block the import.
      if (find.get(fingerprint)) continue;
      const id = randomUUID();
      insertMemory.run(id, text, fingerprint, now, now);
      insertSource.run(randomUUID(), id, now);
    }
  }).immediate();
}
