import {
  closeSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import {
  RunStatus,
  SESSION_ENTRY_MEMBERS_OF_WORKBENCH,
  SESSIONS_FILE,
  type SessionEntry,
  type TranscriptLine,
} from '@shared/runtime';
import { log } from '../log';
import { watchFile } from '../watchFile';
import { isMissing, PRIVATE_DIR, replaceFile } from './files';

/** The `sessions.json` of an agent. Kept in memory and written after every change. */
export class AgentSessions {
  readonly entries = new Map<string, SessionEntry>();
  private readonly path: string;
  private text = '';
  private unwatch?: () => void;

  constructor(readonly dir: string) {
    this.path = join(dir, SESSIONS_FILE);
    this.load();
    if (existsSync(dir)) this.prepareDir();
  }

  dispose(): void {
    this.unwatch?.();
  }

  /** Creates the directory before the agent's first session. */
  prepareDir(): void {
    if (this.unwatch) return;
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
    this.unwatch = watchFile(this.path, () => {
      try {
        this.takeOver();
      } catch (error) {
        log('sessions', `a changed session store could not be taken over: ${errorText(error)}`);
      }
    });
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

  /** Rebuilds a broken store from the transcripts, which contain their keys. Only settings are lost. */
  private rebuild(): void {
    // Copy instead of moving: if this failed halfway without the file, the next start would begin with an empty store.
    copyFileSync(this.path, `${this.path}.broken-${Date.now()}`);
    for (const name of readdirSync(this.dir)) {
      if (!name.endsWith('.jsonl')) continue;
      const path = join(this.dir, name);
      const line = parseJson(firstLine(path)) as TranscriptLine | undefined;
      if (line?.type !== 'session') continue;
      const updatedAt = Math.floor(statSync(path).mtimeMs);
      const known = this.entries.get(line.sessionKey);
      if (known && known.updatedAt >= updatedAt) continue;
      this.entries.set(line.sessionKey, { sessionId: line.sessionId, updatedAt, status: RunStatus.Done });
    }
    log('sessions', `a broken session store was rebuilt with ${this.entries.size} sessions`);
    this.save();
  }

  /** Another program has changed the file. Accept the fields that it may change, and keep ours for the rest. */
  private takeOver(): void {
    const text = readFileSync(this.path, 'utf8');
    if (text === this.text) return;
    this.text = text;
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
    this.save();
  }
}

/** Checked, because the id becomes part of file names. */
const isEntry = (value: unknown): value is SessionEntry =>
  isRecord(value) && typeof value.sessionId === 'string' && /^[\w-]+$/.test(value.sessionId);

/** Reads any length, because the line contains system instructions. */
function firstLine(path: string): string {
  const file = openSync(path, 'r');
  const parts: Buffer[] = [];
  try {
    for (;;) {
      const part = Buffer.alloc(64 * 1024);
      const length = readSync(file, part);
      const end = part.indexOf('\n');
      parts.push(part.subarray(0, end < 0 ? length : end));
      if (end >= 0 || length === 0) return Buffer.concat(parts).toString('utf8');
    }
  } finally {
    closeSync(file);
  }
}
