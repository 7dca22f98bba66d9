import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CopilotTokenManager } from './copilotTokenManager';
import type { CopilotTokenAnswer } from './githubCopilotAuth';

const MINUTE = 60_000;
let githubToken: string | undefined;
const getCopilotToken = vi.fn<(githubToken: string) => Promise<CopilotTokenAnswer>>();
let manager: CopilotTokenManager;

const answer = (token: string, minutes = 30) => ({
  token,
  baseUrl: 'https://a.example',
  expiresAt: Date.now() + minutes * MINUTE,
});

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  githubToken = 'gho';
  let count = 0;
  getCopilotToken.mockReset().mockImplementation(async () => answer(`token ${++count}`));
  manager = new CopilotTokenManager({ getGithubToken: () => githubToken, getCopilotToken });
});

test('has no token before the first renewal, which all callers share', async () => {
  expect(manager.getCurrentCopilotToken()).toBeNull();
  const [first, second] = await Promise.all([manager.refreshCopilotTokenNow(), manager.refreshCopilotTokenNow()]);
  expect(first).toMatchObject({ copilotToken: 'token 1' });
  expect(second).toBe(first);
  expect(manager.getCurrentCopilotToken()).toBe(first);

  githubToken = undefined;
  await expect(manager.refreshCopilotTokenNow()).rejects.toThrow('No GitHub token available for Copilot token refresh');
});

test('renews the token five minutes before it expires, and tells its listeners', async () => {
  const heard: string[] = [];
  manager.onCopilotTokenRefreshed(() => {
    throw new Error('broken listener');
  });
  const remove = manager.onCopilotTokenRefreshed(({ copilotToken }) => heard.push(copilotToken));
  await manager.refreshCopilotTokenNow();
  await vi.advanceTimersByTimeAsync(25 * MINUTE - 1);
  expect(heard).toEqual(['token 1']);
  await vi.advanceTimersByTimeAsync(1);
  expect(heard).toEqual(['token 1', 'token 2']);
  remove();
  await vi.advanceTimersByTimeAsync(25 * MINUTE);
  expect(getCopilotToken).toHaveBeenCalledTimes(3);
  expect(heard).toHaveLength(2);
});

test.each([
  [5, 10_000],
  [60 * 24 * 365, 2 ** 31 - 1],
])('renews a token that lasts %d minutes after %d ms', async (minutes, delay) => {
  getCopilotToken.mockImplementation(async () => answer('token', minutes));
  await manager.refreshCopilotTokenNow();
  await vi.advanceTimersByTimeAsync(delay - 1);
  expect(getCopilotToken).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(getCopilotToken).toHaveBeenCalledTimes(2);
});

test('keeps the token when its renewal fails, and tries once more after a minute', async () => {
  await manager.refreshCopilotTokenNow();
  getCopilotToken.mockRejectedValue(new Error('no network'));
  await vi.advanceTimersByTimeAsync(25 * MINUTE);
  expect(getCopilotToken).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(getCopilotToken).toHaveBeenCalledTimes(3);
  expect(manager.getCurrentCopilotToken()).toMatchObject({ copilotToken: 'token 1' });
});

test('drops a renewal if the user has signed out or in meanwhile', async () => {
  let resolve: (answer: CopilotTokenAnswer) => void;
  getCopilotToken.mockImplementation(
    () =>
      new Promise(resolved => {
        resolve = resolved;
      }),
  );
  const signedOut = manager.refreshCopilotTokenNow();
  githubToken = undefined;
  manager.clearCopilotTokenState();
  resolve!(answer('late'));
  await expect(signedOut).rejects.toThrow('Token refresh completed but state was cleared');
  expect(manager.getCurrentCopilotToken()).toBeNull();
  expect(vi.getTimerCount()).toBe(0);

  githubToken = 'of the first account';
  const superseded = manager.refreshCopilotTokenNow();
  githubToken = 'of the second account';
  const state = { copilotToken: 'second', baseUrl: '', expiresAt: Date.now() + 30 * MINUTE };
  manager.setCopilotTokenState(state);
  resolve!(answer('late'));
  expect(await superseded).toBe(state);
  expect(manager.getCurrentCopilotToken()).toBe(state);
});
