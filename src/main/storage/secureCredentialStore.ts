/*
 * Keeps named secrets together in one stored value, the envelope, which maps each name to
 * encrypted bytes in Base64. Each call reads the envelope afresh, and a change writes it back
 * whole, so no state is held between calls. Names are trimmed on each way in, so ` a ` and `a`
 * mean the same credential.
 */
import { isRecord } from '@shared/json';
import type { Protector } from './protector';
import type { SqliteStore } from './sqliteStore';

export const SECURE_CREDENTIAL_STORE_KEY = 'secure_provider_credentials_v1';

/**
 * With another number, envelopes stored so far read as empty, and the next `set` replaces them.
 */
const VERSION = 1;

type Credentials = Record<string, string>;

/** Stores secrets that settings refer to by name. They are never stored in plain text. */
export class SecureCredentialStore {
  constructor(
    private readonly store: Pick<SqliteStore, 'get' | 'set' | 'delete'>,
    private readonly encryption: Pick<Protector, 'isAvailable' | 'encrypt' | 'decrypt'>,
  ) {}

  isAvailable(): boolean {
    return this.encryption.isAvailable();
  }

  /** Returns null if the secret is missing or can't be read. */
  get(reference: string): string | null {
    const name = reference.trim();
    if (!name || !this.isAvailable()) return null;
    const encrypted = this.readEnvelope().get(name);
    if (!encrypted) return null;
    // Decrypting can fail, for example when the master key has changed. The entry stays, so it can
    // be read again under the right key.
    try {
      return this.encryption.decrypt(Buffer.from(encrypted, 'base64'));
    } catch (error) {
      console.warn(`[SecureCredentialStore] Failed to decrypt credential ${name}:`, error);
      return null;
    }
  }

  set(reference: string, value: string): void {
    const name = reference.trim();
    const secret = value.trim();
    // Checked after trimming, so a value of blanks is refused as well.
    if (!name || !secret) throw new Error('Credential reference and value are required.');
    if (!this.isAvailable()) throw new Error('Operating-system credential encryption is unavailable.');
    const encrypted = Buffer.from(this.encryption.encrypt(secret)).toString('base64');
    this.writeEnvelope(this.readEnvelope().set(name, encrypted));
  }

  delete(reference: string): void {
    const credentials = this.readEnvelope();
    // An unknown name causes no write.
    if (credentials.delete(reference.trim())) this.writeEnvelope(credentials);
  }

  // A map accepts any name, even `__proto__`.
  private readEnvelope(): Map<string, string> {
    const envelope = this.store.get(SECURE_CREDENTIAL_STORE_KEY);
    // Anything but an envelope of this version counts as empty rather than as an error.
    if (!isRecord(envelope) || envelope.version !== VERSION || !isRecord(envelope.credentials)) return new Map();
    return new Map(Object.entries(envelope.credentials as Credentials));
  }

  private writeEnvelope(credentials: Map<string, string>): void {
    // An empty envelope is removed instead of stored.
    if (credentials.size === 0) this.store.delete(SECURE_CREDENTIAL_STORE_KEY);
    else
      this.store.set(SECURE_CREDENTIAL_STORE_KEY, { version: VERSION, credentials: Object.fromEntries(credentials) });
  }
}
