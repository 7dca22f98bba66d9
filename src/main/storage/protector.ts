import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const PREFIX = 'crubel-sealed-v1:';
const IV_BYTES = 12;
const TAG_BYTES = 16;
const REMEMBERED_TEXTS = 500;

/** Keeps secrets unreadable at rest. Without a key it changes nothing, and what was sealed stays closed. */
export interface Protector {
  isAvailable(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws when the bytes were sealed with another key or were changed. */
  decrypt(bytes: Uint8Array): string;
  /**
   * The text to store. `stored` is what lies at its place now: when that cannot be opened, an empty `text` means
   * "unknown", not "cleared", and the stored text stays.
   */
  seal(text: string, stored?: unknown): string;
  /** A stored text in plain, or null when it is sealed and cannot be opened. */
  open(stored: string): string | null;
}

export function isSealed(stored: unknown): stored is string {
  return typeof stored === 'string' && stored.startsWith(PREFIX);
}

export function createProtector(masterKey: Uint8Array | null): Protector {
  // Settings are read far more often than they change; opening the same twenty keys each time would cost more than
  // the read itself.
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

/** Opens a stored text; one that cannot be opened is reported once by its place, never by its value. */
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
