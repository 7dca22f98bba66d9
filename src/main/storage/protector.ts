import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const PREFIX = 'crubel-sealed-v1:';
const IV_BYTES = 12;
const TAG_BYTES = 16;
const REMEMBERED_TEXTS = 500;

/** Encrypts stored secrets. Without a key, texts are stored as they are, and encrypted ones can't be read. */
export interface Protector {
  isAvailable(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws if the bytes have been changed or encrypted with another key. */
  decrypt(bytes: Uint8Array): string;
  /**
   * Returns the text to store. `stored` is the current one. If that can't be decrypted, an empty `text` means that it
   * was never shown, so the stored one stays.
   */
  seal(text: string, stored?: unknown): string;
  /** Returns the decrypted text, or null if that is not possible. */
  open(stored: string): string | null;
}

export function isSealed(stored: unknown): stored is string {
  return typeof stored === 'string' && stored.startsWith(PREFIX);
}

export function createProtector(masterKey: Uint8Array | null): Protector {
  // Cached, because settings are read often, and decrypting the same keys every time would take longer than reading.
  const opened = new Map<string, string>();

  function remember(sealed: string, text: string) {
    if (opened.size >= REMEMBERED_TEXTS) opened.clear();
    opened.set(sealed, text);
  }

  function encrypt(text: string): Uint8Array {
    if (!masterKey) throw new Error('Operating-system credential encryption is unavailable.');
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', masterKey, iv);
    return Buffer.concat([iv, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]);
  }

  function decrypt(bytes: Uint8Array): string {
    if (!masterKey) throw new Error('Operating-system credential encryption is unavailable.');
    if (bytes.length < IV_BYTES + TAG_BYTES) throw new Error('The encrypted text is incomplete.');
    const decipher = createDecipheriv('aes-256-gcm', masterKey, bytes.subarray(0, IV_BYTES), {
      authTagLength: TAG_BYTES,
    });
    decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
    const text = decipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES));
    return Buffer.concat([text, decipher.final()]).toString('utf8');
  }

  function open(stored: string): string | null {
    if (!isSealed(stored)) return stored;
    const known = opened.get(stored);
    if (known !== undefined) return known;
    try {
      const text = decrypt(Buffer.from(stored.slice(PREFIX.length), 'base64'));
      remember(stored, text);
      return text;
    } catch {
      return null;
    }
  }

  function seal(text: string, stored?: unknown): string {
    if (text === '') return isSealed(stored) && open(stored) === null ? stored : '';
    if (!masterKey) return text;
    const sealed = PREFIX + Buffer.from(encrypt(text)).toString('base64');
    remember(sealed, text);
    return sealed;
  }

  return { isAvailable: () => masterKey !== null, encrypt, decrypt, seal, open };
}

const warnedPlaces = new WeakMap<Protector, Set<string>>();

/** Decrypts a stored text. A failure is logged once, with the text's place but not its value. */
export function openAt(protector: Protector, stored: string, place: string): string | null {
  const text = protector.open(stored);
  if (text !== null) return text;
  const warned = warnedPlaces.get(protector) ?? new Set();
  warnedPlaces.set(protector, warned);
  if (!warned.has(place)) {
    warned.add(place);
    console.warn(`[Storage] The protected value at ${place} cannot be opened: the system's key store may be locked.`);
  }
  return null;
}
