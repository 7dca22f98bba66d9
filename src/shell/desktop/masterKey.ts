import { randomBytes } from 'node:crypto';

/** One entry of the system's key store. Null means that the store has none. */
export interface KeyEntry {
  getSecret(): Promise<ArrayLike<number> | null>;
  setSecret(secret: Uint8Array): Promise<void>;
}

const KEY_BYTES = 32;

/**
 * Returns the key that encrypts the program's secrets. A new one is created only if the store has none for certain:
 * after an error or a refused unlock, a new key would make all stored secrets unreadable.
 */
export async function readMasterKey(openEntry: () => Promise<KeyEntry>): Promise<Uint8Array | null> {
  try {
    const entry = await openEntry();
    const kept = await entry.getSecret();
    if (kept?.length === KEY_BYTES) return Uint8Array.from(kept);
    if (kept) throw new Error('the entry holds something else than a key of ours');
    const key = new Uint8Array(randomBytes(KEY_BYTES));
    await entry.setSecret(key);
    return key;
  } catch (error) {
    console.warn(`[Shell] The system's key store is not available: ${(error as Error).message}`);
    return null;
  }
}

export async function openSystemEntry(name: string): Promise<KeyEntry> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // By default Linux may use the kernel's keyring, which is empty after a restart.
  return new AsyncEntry(name, 'master-key', { linux: { store: 'secret-service' } });
}
