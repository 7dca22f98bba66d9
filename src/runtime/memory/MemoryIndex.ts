import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { MEMORY_INDEX_META_KEY, type MemoryIndexMeta, memoryIndexFile } from '@shared/runtime';
import type Database from 'better-sqlite3';
import { PRIVATE_DIR } from '../sessions/files';
import type { Embeddings } from './embeddings';
import { type MemoryFile, memoryFilesOf, memoryStateOf } from './files';
import { type Passage, passagesOf } from './passages';
import { openDatabase } from './sqlite';
import { wordsOf } from './words';

export interface FoundPassage extends Passage {
  path: string;
}

const SCHEMA_VERSION = 1;
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS files (path TEXT PRIMARY KEY, stamp TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS passages (
    id INTEGER PRIMARY KEY, path TEXT NOT NULL, firstLine INTEGER NOT NULL, lastLine INTEGER NOT NULL,
    section TEXT NOT NULL, text TEXT NOT NULL, vector BLOB
  );
  CREATE INDEX IF NOT EXISTS passages_by_path ON passages (path);
  CREATE VIRTUAL TABLE IF NOT EXISTS words USING fts5 (
    section, text, content = 'passages', content_rowid = 'id', tokenize = 'trigram'
  );
  CREATE TRIGGER IF NOT EXISTS passage_added AFTER INSERT ON passages BEGIN
    INSERT INTO words (rowid, section, text) VALUES (new.id, new.section, new.text);
  END;
  CREATE TRIGGER IF NOT EXISTS passage_removed AFTER DELETE ON passages BEGIN
    INSERT INTO words (words, rowid, section, text) VALUES ('delete', old.id, old.section, old.text);
  END;
  PRAGMA user_version = ${SCHEMA_VERSION};
`;
const FILES_META_KEY = 'files';
const TOKENIZER = 'trigram';
/** The tokenizer ignores shorter words. */
const SHORTEST_TOKEN = 3;
/** With fewer passages, common words are searched as well. */
const FEW_PASSAGES = 200;
/** Words found in more than this part of the passages are only searched if the question has no rarer ones. */
const RARE = 0.05;

/** The searchable index of an agent's notes. It is updated from the files whenever it is opened. */
export class MemoryIndex {
  private constructor(private readonly db: Database.Database) {}

  /** A damaged index is simply rebuilt from the notes. */
  static async open(
    stateDir: string,
    agentId: string,
    workspace: string,
    { force = false, embeddings }: { force?: boolean; embeddings?: Embeddings } = {},
  ): Promise<MemoryIndex> {
    const path = join(stateDir, memoryIndexFile(agentId));
    mkdirSync(dirname(path), { recursive: true, mode: PRIVATE_DIR });
    const remove = () => {
      for (const rest of ['', '-journal', '-wal', '-shm']) rmSync(`${path}${rest}`, { force: true });
    };
    const attempt = async () => {
      const db = await openDatabase(path);
      try {
        const index = new MemoryIndex(db);
        if (db.pragma('user_version', { simple: true }) !== SCHEMA_VERSION) db.exec(SCHEMA);
        index.describe(embeddings);
        index.follow(workspace);
        return index;
      } catch (error) {
        db.close();
        throw error;
      }
    };
    if (force) remove();
    try {
      return await attempt();
    } catch (error) {
      if (!isDamage(error)) throw error;
      remove();
      return attempt();
    }
  }

  close(): void {
    this.db.close();
  }

  /** Returns a score from 0 to 1 for each passage that contains words of the question. Rare words count more. */
  scoreByWords(question: string): Map<number, number> {
    // The highest id is close enough to the number of passages, and does not have to be counted.
    const total = (this.db.prepare('SELECT MAX(id) FROM passages').pluck().get() as number | null) ?? 0;
    const words = wordsOf(question);
    const rare = this.findWords(words, Math.max(FEW_PASSAGES, Math.floor(total * RARE)));
    const found = rare.length ? rare : this.findWords(words, total + 1);
    const scores = new Map<number, number>();
    let best = 0;
    for (const ids of found) {
      const weight = Math.log((total + 1) / ids.length);
      best += weight;
      for (const id of ids) scores.set(id, (scores.get(id) ?? 0) + weight);
    }
    if (best > 0) for (const [id, score] of scores) scores.set(id, score / best);
    return scores;
  }

  /** Returns the passages of each word, without words that are in `tooMany` passages. */
  private findWords(words: readonly string[], tooMany: number): number[][] {
    const byToken = this.db.prepare('SELECT rowid FROM words WHERE words MATCH ?').pluck();
    const hasMore = this.db.prepare('SELECT 1 FROM words WHERE words MATCH ? LIMIT 1 OFFSET ?').pluck();
    const byText = this.db
      .prepare('SELECT id FROM passages WHERE text LIKE $like OR section LIKE $like LIMIT $tooMany')
      .pluck();
    return words
      .map(word => {
        if ([...word].length < SHORTEST_TOKEN) return byText.all({ like: `%${word}%`, tooMany }) as number[];
        const token = `"${word}"`;
        // Asked first, because it takes less time than reading many ids only to drop them.
        return hasMore.get(token, tooMany - 1) ? [] : (byToken.all(token) as number[]);
      })
      .filter(ids => ids.length > 0 && ids.length < tooMany);
  }

  read(ids: readonly number[]): FoundPassage[] {
    const passage = this.db.prepare('SELECT path, firstLine, lastLine, section, text FROM passages WHERE id = ?');
    return ids.map(id => passage.get(id) as FoundPassage);
  }

  /** Returns passages that have no vector yet, latest first. */
  withoutVector(limit: number): { id: number; text: string }[] {
    return this.db
      .prepare(
        `SELECT id, CASE section WHEN '' THEN text ELSE section || char(10) || text END AS text
         FROM passages WHERE vector IS NULL ORDER BY path DESC, id LIMIT ?`,
      )
      .all(limit) as { id: number; text: string }[];
  }

  keepVectors(vectors: ReadonlyMap<number, Float32Array>): void {
    const keep = this.db.prepare('UPDATE passages SET vector = ? WHERE id = ?');
    this.db.transaction(() => {
      for (const [id, vector] of vectors) keep.run(Buffer.from(vector.buffer), id);
    })();
  }

  dropVectors(): void {
    this.db.exec('UPDATE passages SET vector = NULL WHERE vector IS NOT NULL');
  }

  *vectors(): Iterable<[id: number, vector: Float32Array]> {
    const rows = this.db.prepare('SELECT id, vector FROM passages WHERE vector IS NOT NULL').raw().iterate();
    for (const [id, bytes] of rows as IterableIterator<[number, Buffer]>) {
      // Copied, because `Float32Array` needs aligned bytes.
      yield [id, new Float32Array(new Uint8Array(bytes).buffer)];
    }
  }

  /** Deletes the vectors if they come from another model. */
  private describe(embeddings?: Embeddings): void {
    const meta: MemoryIndexMeta = embeddings
      ? { model: embeddings.model, provider: embeddings.provider, ftsTokenizer: TOKENIZER }
      : { model: 'fts-only', provider: 'none', ftsTokenizer: TOKENIZER };
    const text = JSON.stringify(meta);
    if (this.readMeta(MEMORY_INDEX_META_KEY) === text) return;
    this.db.transaction(() => {
      this.dropVectors();
      this.writeMeta(MEMORY_INDEX_META_KEY, text);
    })();
  }

  private follow(workspace: string): void {
    const state = memoryStateOf(workspace);
    if (this.readMeta(FILES_META_KEY) === state) return;
    const files = memoryFilesOf(workspace);
    const rows = this.db.prepare('SELECT path, stamp FROM files').raw().all() as [string, string][];
    const known = new Map(rows);
    const changed = files.filter(({ path, stamp }) => known.get(path) !== stamp);
    for (const { path } of files) known.delete(path);
    this.db.transaction(() => {
      for (const path of known.keys()) this.forget(path);
      const isComplete = changed.map(file => this.take(file)).every(Boolean);
      // A file that cannot be read now is tried again by the next search.
      this.writeMeta(FILES_META_KEY, isComplete ? state : '');
    })();
  }

  private readMeta(key: string): unknown {
    return this.db.prepare('SELECT value FROM meta WHERE key = ?').pluck().get(key);
  }

  private writeMeta(key: string, value: string): void {
    this.db.prepare('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)').run(key, value);
  }

  private forget(path: string): void {
    this.db.prepare('DELETE FROM passages WHERE path = ?').run(path);
    this.db.prepare('DELETE FROM files WHERE path = ?').run(path);
  }

  /** Returns false for a file that cannot be read. */
  private take({ path, stamp }: MemoryFile): boolean {
    let content: string;
    try {
      content = readFileSync(path, 'utf8');
    } catch {
      this.forget(path);
      return false;
    }
    const rows = this.db.prepare('SELECT text, vector FROM passages WHERE path = ?').raw().all(path);
    const vectors = new Map(rows as [string, Buffer | null][]);
    this.forget(path);
    const add = this.db.prepare(
      'INSERT INTO passages (path, firstLine, lastLine, section, text, vector) VALUES (?, ?, ?, ?, ?, ?)',
    );
    for (const { firstLine, lastLine, section, text } of passagesOf(content)) {
      add.run(path, firstLine, lastLine, section, text, vectors.get(text) ?? null);
    }
    this.db.prepare('INSERT INTO files (path, stamp) VALUES (?, ?)').run(path, stamp);
    return true;
  }
}

const DAMAGE = ['SQLITE_CORRUPT', 'SQLITE_NOTADB', 'SQLITE_ERROR'];
const isDamage = (error: unknown) => DAMAGE.some(code => String((error as { code?: string }).code).startsWith(code));
