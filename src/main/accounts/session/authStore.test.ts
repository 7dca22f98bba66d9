import { createTestMain } from '@support/main';
import { expect, onTestFinished, test, vi } from 'vitest';
import { AuthStore } from './authStore';

test('keeps the sign-in, encrypted, until it is cleared', async () => {
  const { main, stop } = await createTestMain();
  onTestFinished(stop);
  const auth = new AuthStore(main.store);
  expect([auth.getAuthTokens(), auth.getAuthUser()]).toEqual([null, null]);

  auth.saveAuthTokens('access-secret', 'refresh-secret');
  auth.saveAuthUser({ userId: 'user-secret' });
  // A second instance has nothing in memory, so its values must come from the database.
  const again = new AuthStore(main.store);
  expect(again.getAuthTokens()).toEqual({ accessToken: 'access-secret', refreshToken: 'refresh-secret' });
  expect(again.getAuthUser()).toEqual({ userId: 'user-secret' });
  const stored = main.store.getDatabase().prepare("SELECT value FROM kv WHERE key LIKE 'auth_%'").pluck().all();
  expect(stored).toHaveLength(2);
  expect(stored.join()).not.toContain('secret');

  auth.clearAuthTokens();
  auth.clearAuthUser();
  expect([auth.getAuthTokens(), auth.getAuthUser()]).toEqual([null, null]);
});

test('works with renewed tokens that a full disk has no room for, but a sign-out has to be stored', async () => {
  const refuse = () => {
    throw new Error('The disk is full.');
  };
  vi.spyOn(console, 'warn').mockReturnValue();
  const auth = new AuthStore({ get: () => undefined, set: refuse, delete: refuse });
  const renewed = { accessToken: 'a2', refreshToken: 'r2' };
  auth.replaceAuthTokens(renewed);
  // A failed write of the user is only logged, so this must not throw.
  auth.saveAuthUser({});
  expect(() => auth.saveAuthTokens('a3', 'r3')).toThrow('full');
  expect(() => auth.clearAuthTokens()).toThrow('full');
  // Saving and clearing write to the store before they change memory, so after both failures the
  // renewed tokens still apply.
  expect(auth.getAuthTokens()).toEqual(renewed);
});
