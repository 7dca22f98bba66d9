// @vitest-environment happy-dom
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, test, vi } from 'vitest';
import { copyTextToClipboard } from './copyText';
import { i18nService, t } from './i18n';
import { openLocalPathWithToast, revealLocalPathWithToast } from './localFileActions';
import { onWindowEvent } from './windowEvents';

const writeText = vi.fn();
/**
 * Clearing the mocks before each test forgets the calls but keeps this answer, so the copy command
 * goes on reporting success.
 */
const execCommand = vi.fn(() => true);

beforeEach(() => {
  vi.clearAllMocks();
  i18nService.setLanguage('en', { persist: false });
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  document.execCommand = execCommand;
});

// The last two values are the expected calls of the page's clipboard and of the copy command. They
// show the order of the attempts: a bridge that succeeds leaves both untouched, and the page's
// clipboard, once it has worked, leaves the command untouched.
test.each<[string, Handlers, boolean, number, number]>([
  ['the bridge', { 'clipboard:writeText': () => ({ success: true }) }, true, 0, 0],
  ['the page, when the bridge fails', { 'clipboard:writeText': () => ({ success: false, error: 'x' }) }, true, 1, 0],
  ['the page, when the bridge answers no record', { 'clipboard:writeText': () => undefined }, true, 1, 0],
  ['the copy command, when both are missing', {}, false, 0, 1],
])('text is copied by %s', async (_, handlers, pageCanCopy, byPage, byCommand) => {
  installTestBridge(handlers);
  // Replaces the navigator that beforeEach has set, which takes the page's clipboard away for this
  // row alone.
  if (!pageCanCopy) vi.stubGlobal('navigator', {});
  document.body.innerHTML = '<button></button>';
  document.querySelector('button')!.focus();
  expect(await copyTextToClipboard('text')).toBe(true);
  expect([writeText.mock.calls.length, execCommand.mock.calls.length]).toEqual([byPage, byCommand]);
  // Copying must leave no textarea in the page and the focus where it was, here on the button.
  expect(document.querySelector('textarea')).toBeNull();
  expect(document.activeElement?.tagName).toBe('BUTTON');
});

// A known reason has a text of its own, so 'ENOENT' isn't shown. For another reason the error
// itself is shown, and without any answer the general text.
test.each<[unknown, string]>([
  [{ success: false, reason: 'not_found', error: 'ENOENT' }, t('localFileNotFound')],
  [{ success: false, reason: 'permission_denied' }, t('localFilePermissionDenied')],
  [{ success: false, reason: 'open_failed', error: 'no program for it' }, 'no program for it'],
  [undefined, t('openFileFailed')],
])('opening that answers %o says why', async (answer, expected) => {
  installTestBridge({ 'shell:openPath': () => answer });
  const toast = vi.fn();
  // The listener has to be removed at the end, or it would go on hearing the toasts of later
  // tests.
  const stop = onWindowEvent('app:showToast', toast);
  expect(await openLocalPathWithToast('/a')).toBe(false);
  expect(toast.mock.calls).toEqual([[{ error: expected }]]);
  stop();
});

// Whether the call throws or answers nothing, the result must be false and a single toast with the
// general text.
test('showing a file without a bridge for it says so once', async () => {
  installTestBridge();
  const toast = vi.fn();
  const stop = onWindowEvent('app:showToast', toast);
  expect(await revealLocalPathWithToast('/a')).toBe(false);
  expect(toast.mock.calls).toEqual([[{ error: t('showInFolderFailed') }]]);
  stop();
});
