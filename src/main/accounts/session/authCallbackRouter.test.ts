/*
 * Checks where a sign-in code ends up: sent to the page if it listens, kept for later if not. The
 * second test checks when a link may deliver a code at all, using fake timers to reach the end of
 * the allowed time.
 */
import type { Page } from '@shell/types';
import { beforeEach, expect, test, vi } from 'vitest';
import { AuthCallbackRouter } from './authCallbackRouter';

const send = vi.fn();
let router: AuthCallbackRouter;

beforeEach(() => {
  send.mockReset();
  vi.spyOn(console, 'warn').mockReturnValue();
  // There is a page in every test, so only the listening state decides between sending and
  // keeping.
  router = new AuthCallbackRouter({ getTarget: () => ({ send }) as Partial<Page> as Page });
});

test('keeps the latest code while the window does not listen', () => {
  router.handleAuthCode('first');
  router.handleAuthCode('second');
  // An empty code is ignored and must not replace 'second'.
  router.handleAuthCode('');
  expect(router.markListenerReadyAndConsumePending()).toBe('second');
  expect(router.markListenerReadyAndConsumePending()).toBeNull();

  router.handleAuthCode('third');
  expect(send.mock.calls).toEqual([['auth:callback', { code: 'third' }]]);
  router.markRendererUnavailable();
  router.handleAuthCode('fourth');
  expect(send).toHaveBeenCalledOnce();
  expect(router.markListenerReadyAndConsumePending()).toBe('fourth');
});

test('takes one code from a link, and only for five minutes after a sign-in began', () => {
  vi.useFakeTimers();
  // Finds the code wherever the router put it. The last sent code stays in the mock, so an ignored
  // link returns the previous code and not undefined.
  const codeOf = (link: string) => {
    router.handleDeepLink(link);
    return router.markListenerReadyAndConsumePending() ?? send.mock.lastCall?.[1].code;
  };
  expect(codeOf('vudizizad://auth/callback?code=stranger')).toBeUndefined();
  router.markLoginStarted();
  // None of these links may use up the sign-in, since the proper link after the loop still has to
  // work.
  for (const link of [
    'vudizizad://auth/callback',
    'crubelai://auth/other?code=a',
    'crubelai://b/callback?code=a',
    '?',
  ]) {
    expect(codeOf(link)).toBeUndefined();
  }
  expect(codeOf('crubelai://auth/callback?code=mine')).toBe('mine');
  expect(codeOf('vudizizad://auth/callback?code=stranger')).toBe('mine');

  router.markLoginStarted();
  // A code that comes another way also ends the time for links.
  router.handleAuthCode('by the browser');
  expect(codeOf('vudizizad://auth/callback?code=stranger')).toBe('by the browser');

  router.markLoginStarted();
  // Exactly five minutes later is already too late, because the router compares with less than.
  vi.advanceTimersByTime(5 * 60_000);
  expect(codeOf('vudizizad://auth/callback?code=late')).toBe('by the browser');
  vi.useRealTimers();
});
