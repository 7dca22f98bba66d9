/*
 * Checks how CoworkStore reads and writes its settings, with a fresh test database for each test.
 * Text that setConfig would not produce is put into the table directly, and results are read back
 * through getConfig or with plain SQL. The tests of the embedding key open several stores over one
 * map of credentials, with and without a usable encryption key, to play through a key store that
 * appears or goes away.
 */
import fs from 'node:fs';
import path from 'node:path';
import { createProtector } from '@main/storage/protector';
import { SecureCredentialStore } from '@main/storage/secureCredentialStore';
import { createTestDatabase } from '@support/database';
import { beforeEach, describe, expect, test } from 'vitest';
import { CoworkStore } from './coworkStore';

let db: ReturnType<typeof createTestDatabase>;

beforeEach(() => {
  db = createTestDatabase();
});

/**
 * Goes past setConfig, so a test can store text that a setting's own conversion would never write,
 * such as 'perhaps' for a flag.
 */
const storeRow = (key: string, value: string) =>
  db.prepare('INSERT OR REPLACE INTO cowork_config (key, value) VALUES (?, ?)').run(key, value);

test('has a default for everything, and reads the system prompt once', () => {
  const systemPromptFile = path.join(path.dirname(db.name), 'SYSTEM_PROMPT.md');
  fs.writeFileSync(systemPromptFile, 'Be kind.');
  const store = new CoworkStore(db, { systemPromptFile, homeDirectory: '/home/me' });
  const defaults = store.getConfig();
  expect(defaults).toMatchObject({
    workingDirectory: path.join('/home/me', 'crubelai', 'project'),
    systemPrompt: 'Be kind.',
    executionMode: 'local',
    agentEngine: 'openclaw',
    codingOptimizationEnabled: true,
    memoryGuardLevel: 'strict',
    memoryUserMemoriesMaxItems: 12,
    embeddingVectorWeight: 0.7,
    dreamingFrequency: '0 3 * * *',
  });
  // With the file gone, an equal second result can only come from the remembered prompt. The empty
  // save also has to leave the defaults as they were.
  fs.rmSync(systemPromptFile);
  store.setConfig({});
  expect(store.getConfig()).toEqual(defaults);
});

// A blank weight has to give 0.7, although Number('') would be 0. Numbers out of range are pulled
// to the nearest limit, while 'many' is no number and gives the default 12.
test.each([
  ['memoryEnabled', ' No ', false],
  ['dreamingEnabled', 'ON', true],
  ['skipMissedJobs', 'perhaps', true],
  ['memoryGuardLevel', 'Relaxed', 'strict'],
  ['memoryUserMemoriesMaxItems', '0', 1],
  ['memoryUserMemoriesMaxItems', '100', 60],
  ['memoryUserMemoriesMaxItems', 'many', 12],
  ['embeddingVectorWeight', '1.5', 1],
  ['embeddingVectorWeight', '-2', 0],
  ['embeddingVectorWeight', '', 0.7],
  ['executionMode', 'sandbox', 'local'],
  ['workingDirectory', '/data', '/data'],
] as const)('reads %s stored as %j', (name, text, value) => {
  storeRow(name, text);
  expect(new CoworkStore(db).getConfig()[name]).toBe(value);
});

test('writes what is given and leaves the rest', () => {
  const store = new CoworkStore(db);
  storeRow('embeddingModel', 'kept');
  // The number is floored to 7, the empty text is stored as it is, and 'x' turns into the one
  // fixed engine.
  store.setConfig({
    memoryUserMemoriesMaxItems: 7.9,
    skipMissedJobs: false,
    dreamingFrequency: '',
    agentEngine: 'x' as 'openclaw',
  });
  const rows = db.prepare('SELECT key, value FROM cowork_config ORDER BY key').raw().all();
  expect(rows).toEqual([
    ['agentEngine', 'openclaw'],
    ['dreamingFrequency', ''],
    ['embeddingModel', 'kept'],
    ['memoryUserMemoriesMaxItems', '7'],
    ['skipMissedJobs', '0'],
  ]);
});

test.each([
  ['{"language":"en"}', 'en'],
  ['{"language":"EN"}', 'zh'],
  ['{', 'zh'],
  [null, 'zh'],
])('takes the language of the program from %j', (settings, language) => {
  if (settings) db.prepare("INSERT INTO kv (key, value) VALUES ('app_config', ?)").run(settings);
  expect(new CoworkStore(db).getAppLanguage()).toBe(language);
});

describe('the embedding key', () => {
  // Shared by the stores of one test, so that a second store finds what the first one saved.
  const values = new Map<string, unknown>();
  // With null the protector can't encrypt, as on a machine whose key store is unavailable.
  const storeWith = (key: Buffer | null) => {
    const backing = {
      get: <T>(name: string) => values.get(name) as T,
      set: (name: string, value: unknown) => void values.set(name, value),
      delete: (name: string) => void values.delete(name),
    };
    return new CoworkStore(db, { credentials: new SecureCredentialStore(backing, createProtector(key)) });
  };
  const row = () => db.prepare("SELECT value FROM cowork_config WHERE key = 'embeddingRemoteApiKey'").pluck().get();
  const key = Buffer.alloc(32, 1);

  beforeEach(() => values.clear());

  test('of an earlier version moves into the credentials when it is saved again', () => {
    storeRow('embeddingRemoteApiKey', 'sk-old');
    // Saving the same key is no change, so it neither throws without encryption nor touches the
    // row.
    storeWith(null).setConfig({ embeddingRemoteApiKey: 'sk-old' });
    expect(row()).toBe('sk-old');
    const store = storeWith(key);
    expect(store.getConfig().embeddingRemoteApiKey).toBe('sk-old');
    // The key is the same again, but now it can be encrypted, so it moves and the row is blanked.
    store.setConfig({ embeddingRemoteApiKey: 'sk-old' });
    expect(row()).toBe('');
    expect(store.getConfig().embeddingRemoteApiKey).toBe('sk-old');
    store.setConfig({ embeddingRemoteApiKey: '' });
    expect([store.getConfig().embeddingRemoteApiKey, values.size]).toEqual(['', 0]);
  });

  test('is refused with everything beside it when it cannot be protected', () => {
    const config = { dreamingEnabled: true, embeddingRemoteApiKey: 'sk-new' };
    expect(() => storeWith(null).setConfig(config)).toThrow('Operating-system credential encryption is unavailable.');
    expect(storeWith(null).getConfig().dreamingEnabled).toBe(false);
  });

  test('outlives a save made while the key store was locked', () => {
    storeWith(key).setConfig({ embeddingRemoteApiKey: 'sk-mine' });
    const locked = storeWith(null);
    // The locked store reads the key as empty, and the spread hands that empty key back. It equals
    // what this store can read, so the credential stays while the flag is written.
    locked.setConfig({ ...locked.getConfig(), dreamingEnabled: true });
    expect(storeWith(key).getConfig()).toMatchObject({ embeddingRemoteApiKey: 'sk-mine', dreamingEnabled: true });
  });
});
