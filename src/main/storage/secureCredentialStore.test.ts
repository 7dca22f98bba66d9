/*
 * Tests the credential store with real encryption over a map that takes the place of the database.
 * `over` can put several stores with different master keys on the same map, which shows how values
 * written under one key read under another.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createProtector } from './protector';
import { SECURE_CREDENTIAL_STORE_KEY, SecureCredentialStore } from './secureCredentialStore';

const key = Buffer.alloc(32, 3);
let values: Map<string, any>;
let store: SecureCredentialStore;

/**
 * Without a master key, encryption counts as unavailable.
 */
const over = (masterKey: Buffer | null) =>
  new SecureCredentialStore(
    {
      get: name => values.get(name),
      set: (name, value) => void values.set(name, value),
      delete: name => void values.delete(name),
    },
    createProtector(masterKey),
  );

beforeEach(() => {
  values = new Map();
  store = over(key);
});

test('gives back what was stored under a name, encrypted in between', () => {
  store.set(' a ', ' secret ');
  expect(store.get('a')).toBe('secret');
  expect(JSON.stringify([...values])).not.toContain('secret"');
  // Base64 would hide readable text from the check above, so the decoded bytes are searched too.
  expect(Buffer.from(values.get(SECURE_CREDENTIAL_STORE_KEY).credentials.a, 'base64').includes('secret')).toBe(false);
  store.delete('unknown');
  store.delete(' a');
  // With the last credential the whole envelope goes, not just its entry.
  expect(values.size).toBe(0);
});

test('refuses to store what it cannot protect', () => {
  expect(() => store.set('a', '  ')).toThrow('Credential reference and value are required.');
  expect(() => over(null).set('a', 'secret')).toThrow('Operating-system credential encryption is unavailable.');
  expect(values.size).toBe(0);
});

test('reads a credential that cannot be decrypted as none and keeps it', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  store.set('a', 'secret');
  expect(over(null).get('a')).toBeNull();
  expect(over(Buffer.alloc(32, 4)).get('a')).toBeNull();
  // The store without a key returns before it tries to decrypt, so the one warning comes from the
  // wrong key.
  expect(warn).toHaveBeenCalledOnce();
  // Neither failed read changed the envelope.
  expect(store.get('a')).toBe('secret');
});

test('replaces an envelope of another version', () => {
  values.set(SECURE_CREDENTIAL_STORE_KEY, { version: 2, credentials: { old: 'x' } });
  expect(store.get('old')).toBeNull();
  store.set('a', 'secret');
  expect(Object.keys(values.get(SECURE_CREDENTIAL_STORE_KEY).credentials)).toEqual(['a']);
});
