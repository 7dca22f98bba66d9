/*
 * Checks the address for each platform and the two errors; Linux is refused even when packaged, so
 * there the platform alone decides.
 */
import { expect, test } from 'vitest';
import { addressOfSettings } from './systemSettings';

test('each system has its own page for notifications, or none', () => {
  expect(addressOfSettings('win32', false)).toBe('ms-settings:notifications');
  expect(addressOfSettings('darwin', true)).toMatch(/^x-apple\.systempreferences:.*\?id=com\.kelvra\.[\w.-]+$/);
  expect(() => addressOfSettings('darwin', false)).toThrow('Unavailable in development builds');
  expect(() => addressOfSettings('linux', true)).toThrow('Unsupported platform');
});
