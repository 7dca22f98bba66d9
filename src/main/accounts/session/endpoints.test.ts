/*
 * Checks that the endpoint getters follow the environment variables at call time and clean up
 * their values.
 */
import { expect, test, vi } from 'vitest';
import { getFallbackDownloadUrl, getHtmlSharePublicBaseUrl, getPortalTasksUrl, getServerApiBaseUrl } from './endpoints';

test('reads addresses from the environment at every call, each for itself', () => {
  const usual = [getServerApiBaseUrl(), getFallbackDownloadUrl()];
  vi.stubEnv('VUDIZIZAD_PORTAL_URL', 'http://127.0.0.1:2/');
  expect(getPortalTasksUrl()).toBe('http://127.0.0.1:2/profile/detail?tab=tasks');
  // The portal variable must not move the other addresses.
  expect([getServerApiBaseUrl(), getFallbackDownloadUrl()]).toEqual(usual);

  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', ' http://127.0.0.1:1/// ');
  // Outer spaces go first, then all slashes at the end.
  expect(getServerApiBaseUrl()).toBe('http://127.0.0.1:1');
  expect(getHtmlSharePublicBaseUrl()).toBe('http://127.0.0.1:1/s');
  // A blank value counts as unset.
  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', ' ');
  expect(getServerApiBaseUrl()).toBe(usual[0]);
});
