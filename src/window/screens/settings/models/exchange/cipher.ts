/*
 * Encrypts and decrypts texts with AES-GCM through the Web Crypto API. There are two sources for
 * the key: a password, from which it is derived with a salt, or a stored raw key, which is read
 * once and kept for the module's lifetime. Both ways of decrypting check that their fields are
 * present and then meet in one function. Binary data travels as base64 so that it fits into JSON.
 */
import { isRecord } from '@shared/json';

export interface EncryptedValue {
  /**
   * Base64 of the ciphertext, with the authentication tag that Web Crypto appends to it.
   */
  encrypted: string;
  iv: string;
}

export interface PasswordEncryptedValue extends EncryptedValue {
  /**
   * Not secret, but needed to derive the same key again from the password.
   */
  salt: string;
}

/** Files of other installations only open if these stay as they are. */
const PBKDF2_ITERATIONS = 600_000;
const PBKDF2_SALT_BYTES = 16;
const AES_GCM_IV_BYTES = 12;

/**
 * Maps each byte to one character from 0 to 255, the range that btoa accepts. The bytes 1 and 2
 * become "AQI=".
 */
const toBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));
/**
 * Throws if the text is not valid base64.
 */
const fromBase64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0));
const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length));

function subtleCrypto(): SubtleCrypto {
  // Browsers leave out subtle on pages that are not a secure context.
  const { subtle } = globalThis.crypto ?? {};
  if (!subtle) throw new Error('Crypto API unavailable');
  return subtle;
}

/**
 * The salt and the iteration count must match those used for encrypting, or a different key
 * results. The key cannot be exported again.
 */
async function deriveKeyFromPassword(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  const subtle = subtleCrypto();
  const material = await subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, ['deriveKey']);
  const derivation = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: PBKDF2_ITERATIONS };
  return subtle.deriveKey(derivation, material, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}

export async function encryptWithPassword(value: string, password: string): Promise<PasswordEncryptedValue> {
  // Salt and IV are new for each call, so the same text and password give different output each
  // time. AES-GCM must not use an IV twice with the same key.
  const salt = randomBytes(PBKDF2_SALT_BYTES);
  const key = await deriveKeyFromPassword(password, salt);
  const iv = randomBytes(AES_GCM_IV_BYTES);
  const encrypted = await subtleCrypto().encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(value));
  return { encrypted: toBase64(new Uint8Array(encrypted)), iv: toBase64(iv), salt: toBase64(salt) };
}

export async function decryptWithPassword(
  { encrypted, iv, salt }: Partial<PasswordEncryptedValue>,
  password: string,
): Promise<string> {
  // The fields come from a file and may be absent or empty. Checking first also avoids the slow
  // key derivation.
  if (!encrypted || !iv || !salt) throw new Error('Invalid encrypted payload');
  return decrypt({ encrypted, iv }, await deriveKeyFromPassword(password, fromBase64(salt)));
}

async function decrypt({ encrypted, iv }: EncryptedValue, key: CryptoKey): Promise<string> {
  const algorithm = { name: 'AES-GCM', iv: fromBase64(iv) };
  // Decrypting rejects if the tag does not match, so a wrong password ends in an error and not in
  // garbled text.
  return new TextDecoder().decode(await subtleCrypto().decrypt(algorithm, key, fromBase64(encrypted)));
}

/** Decrypts a value of a file that an earlier version wrote, with this installation's own key. */
export async function decryptSecret(
  { encrypted, iv }: Partial<EncryptedValue>,
  readStoredKey: () => Promise<unknown>,
): Promise<string> {
  if (!encrypted || !iv) throw new Error('Invalid encrypted payload');
  return decrypt({ encrypted, iv }, await getExportKey(readStoredKey));
}

/**
 * Holds the promise and not the key, so calls that overlap share a single read. Later calls do not
 * use their own reader any more.
 */
let exportKey: Promise<CryptoKey> | undefined;

function getExportKey(readStoredKey: () => Promise<unknown>): Promise<CryptoKey> {
  exportKey ??= readStoredKey().then(stored => {
    const bytes = readRawExportKey(stored);
    if (!bytes) throw new Error('There is no export key');
    return subtleCrypto().importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt']);
  });
  return exportKey;
}

/** Reads the key in each of the forms in which it was stored. */
export function readRawExportKey(stored: unknown): Uint8Array<ArrayBuffer> | undefined {
  // Unwraps an object such as { data: [1, 2] }; other values are looked at as they are.
  const value = isRecord(stored) && Array.isArray(stored.data) ? stored.data : stored;
  // Copies the bytes, so later changes to the stored array do not reach the result.
  if (value instanceof Uint8Array) return new Uint8Array(value);
  if (Array.isArray(value)) return value.every(byte => typeof byte === 'number') ? Uint8Array.from(value) : undefined;
  // Decoding throws on text that is not base64, such as "%". That counts as no key, like an empty
  // text or any other type.
  try {
    return typeof value === 'string' && value ? fromBase64(value) : undefined;
  } catch {
    return undefined;
  }
}
