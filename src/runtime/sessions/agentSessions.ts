import {
  closeSync,
  existsSync,
  type FSWatcher,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  watch,
} from 'node:fs';
import { join } from 'node:path';
import { isRecord, parseJson } from '@shared/json';
import {
  RunStatus,
  SESSION_ENTRY_MEMBERS_OF_WORKBENCH,
  SESSIONS_FILE,
  type SessionEntry,
  type TranscriptLine,
} from '@shared/runtime';
import { log } from '../log';
import { isMissing, PRIVATE_DIR, replaceFile } from './files';

/** `sessions.json` of one agent, held in memory and written whenever it changes. */
export class AgentSessions {
  readonly entries = new Map<string, SessionEntry>();
  private readonly path: string;
  private text = '';
  private watcher?: FSWatcher;

  constructor(readonly dir: string) {
    this.path = join(dir, SESSIONS_FILE);
    this.load();
    if (existsSync(dir)) this.watch();
  }

  dispose(): void {
    this.watcher?.close();
  }

  /** Makes the directory where the first session of an agent needs it. */
  prepareDir(): void {
    if (this.watcher) return;
    mkdirSync(this.dir, { recursive: true, mode: PRIVATE_DIR });
    this.watch();
  }

  save(): void {
    const text = `${JSON.stringify(Object.fromEntries(this.entries), null, 2)}\n`;
    if (text === this.text) return;
    this.prepareDir();
    replaceFile(this.path, text);
    this.text = text;
  }

  private watch(): void {
    this.watcher = watch(this.dir, (_event, name) => {
      if (name === SESSIONS_FILE) this.takeOver();
    });
    this.watcher.on('error', error => log('sessions', `a sessions directory is no longer watched: ${error.message}`));
  }

  private load(): void {
    try {
      this.text = readFileSync(this.path, 'utf8');
    } catch (error) {
      if (isMissing(error)) return;
      throw error;
    }
    const stored = parseJson(this.text);
    if (!isRecord(stored)) return void this.rebuild();
    for (const [key, entry] of Object.entries(stored)) {
      if (isEntry(entry)) this.entries.set(key, entry);
    }
  }

  /** The transcripts know their keys, so a broken store costs settings but no conversation. */
  private rebuild(): void {
    renameSync(this.path, `${this.path}.broken-${Date.now()}`);
    for (const name of readdirSync(this.dir)) {
      if (!name.endsWith('.jsonl')) continue;
      const line = parseJson(firstLine(join(this.dir, name))) as TranscriptLine | undefined;
      if (line?.type !== 'session') continue;
      const known = this.entries.get(line.sessionKey);
      if (known && known.updatedAt >= line.createdAt) continue;
      this.entries.set(line.sessionKey, {
        sessionId: line.sessionId,
        updatedAt: line.createdAt,
        status: RunStatus.Done,
      });
    }
    log('sessions', `a broken session store was rebuilt with ${this.entries.size} sessions`);
    this.save();
  }

  /** Somebody else wrote the file: some members are theirs to change, everything else is still ours. */
  private takeOver(): void {
    let text: string;
    try {
      text = readFileSync(this.path, 'utf8');
    } catch {
      return;
    }
    if (text === this.text) return;
    const theirs = parseJson(text);
    if (!isRecord(theirs)) return void this.save();
    for (const [key, entry] of this.entries) {
      const other = theirs[key];
      if (!isRecord(other)) continue;
      for (const member of SESSION_ENTRY_MEMBERS_OF_WORKBENCH) {
        if (other[member] === undefined) delete entry[member];
        else (entry as unknown as Record<string, unknown>)[member] = other[member];
      }
    }
    this.text = text;
    this.save();
  }
}

/** The id is part of file names. */
const isEntry = (value: unknown): value is SessionEntry =>
  isRecord(value) && typeof value.sessionId === 'string' && /^[\w-]+$/.test(value.sessionId);

function firstLine(path: string): string {
  const start = Buffer.alloc(4_096);
  const file = openSync(path, 'r');
  try {
    return start.toString('utf8', 0, readSync(file, start)).split('\n', 1)[0]!;
  } finally {
    closeSync(file);
  }
}
