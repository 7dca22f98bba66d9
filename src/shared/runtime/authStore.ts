import { errorText } from '../errorText';
import { isRecord } from '../json';
import { AUTH_STORE_FILE, AUTH_STORE_LOCK_STALE_MS, AUTH_STORE_LOCK_TIMEOUT_MS } from './files';

/** The functions of `node:fs` that the store works with. */
export interface AuthStoreFiles {
  mkdirSync(path: string, options: { recursive: true; mode: number }): unknown;
  readFileSync(path: string, encoding: 'utf8'): string;
  writeFileSync(path: string, text: string, options: { mode: number; flag?: string }): void;
  chmodSync(path: string, mode: number): void;
  renameSync(from: string, to: string): void;
  statSync(path: string): { mtimeMs: number };
  rmSync(path: string, options: { force: true }): void;
}

/** Fields that are not named here belong to others and stay. */
export interface AuthProfileStore {
  version?: unknown;
  profiles?: Record<string, unknown>;
}

/** A sign-in to a model provider. */
export interface OAuthProfile {
  type: 'oauth';
  provider: string;
  access: string;
  refresh?: string;
  /** In epoch milliseconds. */
  expires?: number;
  tokenEndpoint?: string;
  idToken?: string;
}

const LOCK_PAUSE_MS = 100;
const PRIVATE_FILE = 0o600;
const PRIVATE_DIRECTORY = 0o700;

/** The sign-ins that workbench and runtime share in one file. A lock file beside it keeps their changes apart. */
export class AuthStore {
  private readonly file: string;

  constructor(
    private readonly stateDir: string,
    private readonly files: AuthStoreFiles,
    private readonly processId: number,
  ) {
    this.file = `${stateDir}/${AUTH_STORE_FILE}`;
  }

  /** Returns undefined if there is none. Throws if it can't be read: other sign-ins may lie in it. */
  readAuthStore(): AuthProfileStore | undefined {
    try {
      const store: unknown = JSON.parse(this.files.readFileSync(this.file, 'utf8'));
      if (isRecord(store) && (store.profiles === undefined || isRecord(store.profiles))) return store;
      throw new Error('not a store of sign-ins');
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return undefined;
      throw new Error(`${this.file} cannot be read: ${errorText(error)}`);
    }
  }

  /** Replaces the file in one step, so that no crash leaves half of it. Call it only under the lock. */
  writeAuthStore(store: AuthProfileStore) {
    const fresh = `${this.file}.new`;
    this.create(fresh, `${JSON.stringify(store, null, 2)}\n`);
    this.makePrivate(fresh);
    this.files.renameSync(fresh, this.file);
  }

  /** Runs the function while no other process changes the store. It must not wait for anything. */
  async withAuthStoreLock<Result>(change: () => Result): Promise<Result> {
    const lock = `${this.file}.lock`;
    this.files.mkdirSync(this.stateDir, { recursive: true, mode: PRIVATE_DIRECTORY });
    const deadline = Date.now() + AUTH_STORE_LOCK_TIMEOUT_MS;
    while (!this.take(lock)) {
      if (this.breakStale(lock)) continue;
      if (Date.now() >= deadline) throw new Error('Timed out waiting for the OpenClaw auth store lock');
      await new Promise(resolve => setTimeout(resolve, LOCK_PAUSE_MS));
    }
    try {
      return change();
    } finally {
      this.files.rmSync(lock, { force: true });
    }
  }

  private take(lock: string): boolean {
    try {
      this.create(lock, String(this.processId), 'wx');
      return true;
    } catch (error) {
      if (codeOf(error) === 'EEXIST') return false;
      throw error;
    }
  }

  /** Leaves nothing behind on a full disk. */
  private create(file: string, text: string, flag?: 'wx') {
    try {
      this.files.writeFileSync(file, text, { mode: PRIVATE_FILE, flag });
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') this.files.rmSync(file, { force: true });
      throw error;
    }
  }

  /** Returns whether the lock is gone, because its holder has ended or crashed. */
  private breakStale(lock: string): boolean {
    try {
      if (Date.now() - this.files.statSync(lock).mtimeMs <= AUTH_STORE_LOCK_STALE_MS) return false;
    } catch (error) {
      if (codeOf(error) !== 'ENOENT') throw error;
    }
    this.files.rmSync(lock, { force: true });
    return true;
  }

  private makePrivate(file: string) {
    try {
      this.files.chmodSync(file, PRIVATE_FILE);
    } catch {
      // Not every platform has such modes.
    }
  }
}

const codeOf = (error: unknown) => (error as { code?: string } | null)?.code;
