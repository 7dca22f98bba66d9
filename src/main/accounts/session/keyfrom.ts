/*
 * Resolves the channel name of the running copy, keeps the first and the latest name in the store,
 * and adds them to requests along with an installation id, a user id and the version. Names pass
 * through `normalizeKeyfrom` before they enter the record that `initializeKeyfromAttribution`
 * writes. Both request helpers take their fields from `buildKeyfromPayload`, which reads that
 * record again. Errors of the store are logged rather than thrown, and a copy of the record in
 * memory fills in.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { SqliteStore } from '@main/storage';
import {
  DefaultKeyfrom,
  type KeyfromAttribution,
  KeyfromBuildResource,
  KeyfromEnv,
  KeyfromStoreKey,
} from '@shared/app/keyfrom';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import type { AuthStore } from './authStore';

const INSTALLATION_UUID_KEY = 'installation_uuid';
const DEVELOPMENT_BUILD_FOLDER = '.keyfrom-build';

export interface KeyfromDeps {
  store: Pick<SqliteStore, 'get' | 'set'>;
  auth: Pick<AuthStore, 'getAuthUser'>;
  app: { version: string; paths: { resources: string } };
}

/** Everything unusable counts as the official channel. */
export function normalizeKeyfrom(value: unknown): string {
  // Values that are not text become empty and fail the pattern, which needs at least one
  // character. ' Partner_01 ' turns into 'partner_01', while 'a b' fails because of its space.
  const name = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return /^[a-z\d_-]{1,64}$/.test(name) ? name : DefaultKeyfrom.Official;
}

/** Finds the distribution channel of this copy. Only development runs can choose one by the environment. */
export function resolveCurrentKeyfrom(resources: string, env: NodeJS.ProcessEnv = process.env): string {
  const isDevelopment = env.NODE_ENV === 'development' || Boolean(env.ELECTRON_START_URL);
  const chosen = env[KeyfromEnv.Keyfrom];
  // The comparison is with undefined, so an empty variable counts as a choice too: it gives
  // official with a warning, and the build file is not read.
  if (isDevelopment && chosen !== undefined) {
    return normalizeOrWarn(chosen, '[Keyfrom] invalid KEYFROM environment value, falling back to official');
  }
  const folders = [path.join(resources, KeyfromBuildResource.Directory)];
  // This folder is relative to the working directory, and comes second so that a usable file in
  // the resources wins.
  if (isDevelopment) folders.push(path.resolve(DEVELOPMENT_BUILD_FOLDER));
  for (const folder of folders) {
    const build = readBuildFile(path.join(folder, KeyfromBuildResource.Filename));
    // A missing file gives false and a broken one undefined, and either way the search goes on. A
    // file with an object in it ends the search, even if its name is unusable.
    if (!build) continue;
    const { keyfrom } = build as { keyfrom?: unknown };
    return normalizeOrWarn(keyfrom, '[Keyfrom] invalid build keyfrom value, falling back to official');
  }
  return DefaultKeyfrom.Official;
}

/** Knows which channel the installation came from, and names it to the maker's services. */
export class Keyfrom {
  /**
   * The record last saved or read by this object. It answers when the store fails or holds no
   * valid record.
   */
  private cachedAttribution?: KeyfromAttribution;

  constructor(private readonly deps: KeyfromDeps) {}

  /** Records the channel of this start. The first one is never changed afterwards. */
  initializeKeyfromAttribution(currentKeyfrom = this.resolveCurrent(), now = Date.now()): KeyfromAttribution {
    const stored = this.readKeyfromAttribution();
    const latestKeyfrom = normalizeKeyfrom(currentKeyfrom);
    // With 'shop' stored and 'partner' passed in, the first stays 'shop' and the latest becomes
    // 'partner'. Without a valid record the current channel takes both places.
    const attribution = { firstKeyfrom: stored?.firstKeyfrom ?? latestKeyfrom, latestKeyfrom, updatedAt: now };
    this.saveKeyfromAttribution(attribution);
    if (!stored) console.log(`[Keyfrom] initialized first keyfrom as ${attribution.firstKeyfrom}`);
    if (stored?.latestKeyfrom !== latestKeyfrom) console.log(`[Keyfrom] updated latest keyfrom as ${latestKeyfrom}`);
    console.log(`[Keyfrom] resolved current keyfrom as ${latestKeyfrom}`);
    return attribution;
  }

  getKeyfromAttribution(): KeyfromAttribution {
    const stored = this.readKeyfromAttribution();
    if (stored) this.cachedAttribution = stored;
    if (this.cachedAttribution) return this.cachedAttribution;
    // This answer is not saved, so asking before `initializeKeyfromAttribution` does not settle
    // the first channel.
    const current = this.resolveCurrent();
    return { firstKeyfrom: current, latestKeyfrom: current, updatedAt: Date.now() };
  }

  /**
   * Returns an id only after it was read from the store or written there. If the write throws, the
   * new id is dropped and the result is undefined, so that no request names an id that the next
   * call would not find.
   */
  getOrCreateInstallationId(): string | undefined {
    const { store } = this.deps;
    try {
      const stored = store.get(INSTALLATION_UUID_KEY);
      if (hasText(stored)) return stored;
      const id = randomUUID();
      store.set(INSTALLATION_UUID_KEY, id);
      return id;
    } catch (error) {
      console.warn('[Auth] failed to get installation uuid:', error);
    }
  }

  getAuthUserId(): string | undefined {
    try {
      const user = this.deps.auth.getAuthUser();
      // The order decides: `userId` counts only if `zemid` has no text. Without a user both are
      // undefined, and so is the result.
      return [user?.zemid, user?.userId].find(hasText);
    } catch (error) {
      console.warn('[Auth] failed to read auth user for attribution:', error);
    }
  }

  buildKeyfromPayload(): Record<string, string> {
    const { firstKeyfrom, latestKeyfrom } = this.getKeyfromAttribution();
    const uuid = this.getOrCreateInstallationId();
    const userId = this.getAuthUserId();
    // Spreading undefined adds nothing, so a missing uuid or user leaves its key out instead of
    // sending an empty field.
    return {
      firstKeyfrom,
      latestKeyfrom,
      ...(uuid && { uuid }),
      ...(userId && { userId }),
      version: this.deps.app.version,
    };
  }

  appendKeyfromQuery(address: string): string {
    const url = new URL(address);
    // `set` replaces a parameter of the same name and leaves the others, so adding the fields
    // twice does not repeat them.
    for (const [name, value] of Object.entries(this.buildKeyfromPayload())) url.searchParams.set(name, value);
    return url.href;
  }

  withKeyfromBody(body: Record<string, unknown>): Record<string, unknown> {
    // The payload comes last and wins: a `version` in the body is replaced by that of the program.
    return { ...body, ...this.buildKeyfromPayload() };
  }

  private resolveCurrent() {
    return resolveCurrentKeyfrom(this.deps.app.paths.resources);
  }

  private readKeyfromAttribution(): KeyfromAttribution | undefined {
    try {
      const stored = this.deps.store.get(KeyfromStoreKey.Attribution);
      if (stored === undefined || isAttribution(stored)) return stored;
      console.warn('[Keyfrom] stored attribution is invalid, ignoring it');
    } catch (error) {
      console.error('[Keyfrom] failed to read attribution from SQLite:', error);
    }
  }

  private saveKeyfromAttribution(attribution: KeyfromAttribution) {
    // Set before the write, so that `getKeyfromAttribution` has a record even if the write fails
    // and the store holds none.
    this.cachedAttribution = attribution;
    try {
      this.deps.store.set(KeyfromStoreKey.Attribution, attribution);
    } catch (error) {
      console.error('[Keyfrom] failed to save attribution to SQLite:', error);
    }
  }
}

function normalizeOrWarn(value: unknown, warning: string): string {
  const keyfrom = normalizeKeyfrom(value);
  const isFallback = keyfrom === DefaultKeyfrom.Official && typeof value === 'string';
  // Separates a rejected name from a deliberate one: ' Official ' passes silently, 'a b' warns. A
  // value that is not text, such as a missing name, falls back without a warning.
  if (isFallback && value.trim().toLowerCase() !== DefaultKeyfrom.Official) console.warn(warning);
  return keyfrom;
}

function readBuildFile(file: string): unknown {
  try {
    return fs.existsSync(file) && JSON.parse(fs.readFileSync(file, 'utf8'));
  } catch (error) {
    console.warn(`[Keyfrom] failed to read build keyfrom file at ${file}:`, error);
  }
}

function isAttribution(value: unknown): value is KeyfromAttribution {
  if (!isRecord(value)) return false;
  const { firstKeyfrom, latestKeyfrom, updatedAt } = value;
  // A name is valid if normalizing leaves it as it is. One bad name or a time that is not a finite
  // number rejects the whole record.
  return [firstKeyfrom, latestKeyfrom].every(name => normalizeKeyfrom(name) === name) && Number.isFinite(updatedAt);
}
