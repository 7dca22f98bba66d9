/*
 * Tests XaiProfiles against real files in a temporary directory that is new for each test. Tests
 * read the JSON back from disk, so they also check how the store is laid out, which file mode it
 * gets and whether lock files remain. They cover replacing and removing the sign-in, a damaged
 * store, and locks held by others.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { XaiProfiles } from './xaiProfiles';

let stateDir: string;
let file: string;
let profiles: XaiProfiles;

/**
 * One neighbour has another provider, the other has the same provider but another type. Both must
 * survive, since a profile counts as the xAI sign-in only if provider and type match.
 */
const OTHERS = {
  'openai:a': { type: 'oauth', provider: 'openai', access: 'other' },
  'xai:key': { type: 'api_key', provider: 'xai', key: 'k' },
};
const signIn = {
  tokens: { accessToken: 'access', refreshToken: 'refresh', expiresAt: 5_000 },
  identity: { email: 'ann@example.com', accountId: 'id-1' },
  tokenEndpoint: 'https://auth.x.ai/token',
  flow: 'browser' as const,
};
const stored = () => JSON.parse(fs.readFileSync(file, 'utf8'));

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  const root = fs.mkdtempSync(path.join(os.tmpdir(), 'profiles-'));
  onTestFinished(() => fs.rmSync(root, { recursive: true }));
  // The directory does not exist yet, so the store has to create it.
  stateDir = path.join(root, 'state');
  file = path.join(stateDir, 'auth-profiles.json');
  profiles = new XaiProfiles(stateDir, 'https://auth.x.ai');
});

test('keeps one sign-in, and leaves those of others alone', async () => {
  expect(profiles.getXaiOAuthStatus()).toEqual({ loggedIn: false });
  await profiles.logoutXai();
  // Signing out with nothing stored leaves neither a store file nor a lock behind.
  expect(fs.readdirSync(stateDir)).toEqual([]);

  await profiles.persistXaiCredential(signIn);
  expect(stored()).toEqual({
    version: 1,
    profiles: {
      'xai:ann@example.com': {
        type: 'oauth',
        provider: 'xai',
        access: 'access',
        refresh: 'refresh',
        expires: 5_000,
        email: 'ann@example.com',
        tokenEndpoint: 'https://auth.x.ai/token',
        issuer: 'https://auth.x.ai',
        accountId: 'id-1',
      },
    },
  });
  // The mask strips the file type bits and leaves the permissions: only the owner may read and
  // write.
  expect(fs.statSync(file).mode & 0o777).toBe(0o600);
  // An expiry of 5,000 ms after 1970 has long passed, but the refresh token keeps the status at
  // signed in.
  expect(profiles.getXaiOAuthStatus()).toEqual({ loggedIn: true, email: 'ann@example.com', expiresAt: 5_000 });

  fs.writeFileSync(file, JSON.stringify({ ...stored(), order: ['a'], profiles: { ...stored().profiles, ...OTHERS } }));
  // Without an email the key is built from the account id, and the profile stored under the email
  // must go.
  await profiles.persistXaiCredential({ ...signIn, identity: { accountId: 'id-2' } });
  expect(stored()).toMatchObject({ version: 1, order: ['a'], profiles: OTHERS });
  expect(Object.keys(stored().profiles)).toEqual([...Object.keys(OTHERS), 'xai:id-2']);

  // JSON.stringify drops the undefined field, so the file then holds an expired sign-in without a
  // refresh token. The status is signed out, yet the credential still exists.
  const withoutRefresh = { ...stored().profiles['xai:id-2'], refresh: undefined };
  fs.writeFileSync(file, JSON.stringify({ ...stored(), profiles: { ...OTHERS, 'xai:id-2': withoutRefresh } }));
  expect(profiles.getXaiOAuthStatus()).toEqual({ loggedIn: false });
  expect(profiles.hasXaiOAuthCredential()).toBe(true);

  await profiles.logoutXai();
  expect(stored()).toEqual({ version: 1, order: ['a'], profiles: OTHERS });
  expect(profiles.hasXaiOAuthCredential()).toBe(false);
  expect(fs.readdirSync(stateDir)).toEqual(['auth-profiles.json']);
});

test('writes nothing over a store that cannot be read', async () => {
  fs.mkdirSync(stateDir);
  // This JSON is cut off. Saving must fail and leave it as it is, while the mere question whether
  // a sign-in exists gets false.
  fs.writeFileSync(file, '{"profiles":');
  await expect(profiles.persistXaiCredential(signIn)).rejects.toThrow(`${file} cannot be read`);
  expect(profiles.hasXaiOAuthCredential()).toBe(false);
  expect(fs.readdirSync(stateDir)).toEqual(['auth-profiles.json']);
  expect(fs.readFileSync(file, 'utf8')).toBe('{"profiles":');
});

test('waits for the lock of another process, but not for one that was left behind', async () => {
  fs.mkdirSync(stateDir);
  const lock = `${file}.lock`;
  fs.writeFileSync(lock, '1');
  // Not awaited, because the lock file is removed only further down.
  const writing = profiles.persistXaiCredential(signIn);
  expect(fs.existsSync(file)).toBe(false);
  fs.rmSync(lock);
  await writing;

  fs.writeFileSync(lock, '1');
  // Dating the lock back to 1970 makes it count as left behind, so signing out removes it instead
  // of waiting.
  fs.utimesSync(lock, 0, 0);
  await profiles.logoutXai();
  expect(fs.existsSync(lock)).toBe(false);

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  fs.writeFileSync(lock, '1');
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const waiting = expect(profiles.logoutXai()).rejects.toThrow('Timed out waiting for the OpenClaw auth store lock');
  await vi.advanceTimersByTimeAsync(10_000);
  await waiting;
  // A fresh lock is respected even after the wait has failed.
  expect(fs.existsSync(lock)).toBe(true);
});
