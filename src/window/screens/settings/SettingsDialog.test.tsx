// @vitest-environment happy-dom
import { typeInto } from '@support/typeInto';
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config/configService';
import { i18nService } from '@window/services/i18n';
import { themeService } from '@window/services/theme/themeService';
import { onWindowEvent } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { act, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { usePendingChange } from './page';
import { SETTINGS_PAGES } from './pages';
import { SettingsDialog, type SettingsDialogProps } from './SettingsDialog';

// React expects this flag wherever `act` is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const ANSWER = { ok: true, status: 200, statusText: 'OK', headers: {}, data: { choices: [] } };
const MODELS = [{ id: 'm', name: 'M' }];
const custom = (fields = {}) => ({
  enabled: true,
  apiKey: 'k',
  baseUrl: 'https://a.example.com',
  models: MODELS,
  ...fields,
});

let root: Root;
/**
 * Stands behind the bridge as the stored data. Tests read it to see what was saved, and write to
 * it to act as the main process.
 */
let stored: Record<string, any>;
/**
 * Called anew for each request, so a test can replace it after the bridge has been installed.
 */
let answer: () => unknown;
let onClose: ReturnType<typeof vi.fn<() => void>>;

/**
 * Looked up on each call, since a save may replace the whole `app_config` object.
 */
const providers = () => stored.app_config.providers;
const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
/**
 * Takes the last match because a confirmation can repeat the name of the button that opened it, as
 * with "Delete".
 */
const named = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button, [role="switch"]')].findLast(
    element => element.textContent === text || element.getAttribute('aria-label') === text,
  )!;
const press = (text: string) => act(async () => named(text).click());
const pressOn = (selector: string) => act(async () => find(selector).click());
const type = (selector: string, value: string) => typeInto(find<HTMLInputElement>(selector), value);

// The bridge has to be there before `configService.init`, which reads the stored config through
// it.
beforeEach(async () => {
  answer = () => ANSWER;
  stored = { app_config: { language: 'en', language_initialized: true, providers: { custom_0: custom() } } };
  const services = { minimax: null, xai: false };
  installTestBridge({ 'api:fetch': () => answer(), 'app:getServices': () => services }, stored);
  await configService.init();
  i18nService.setLanguage('en', { persist: false });
});
// Unmounting comes first, while React's nodes are still in the document.
afterEach(async () => {
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

async function open(initialTab = 'model') {
  onClose = vi.fn();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await draw({ initialTab });
}

/**
 * Draws into the same root, so a second call changes the props of the open dialog and keeps what
 * was typed in it.
 */
const draw = (props: Partial<SettingsDialogProps>) =>
  act(async () =>
    root.render(
      <Provider store={store}>
        <SettingsDialog notice="Set up a model first" onClose={onClose} {...props} />
      </Provider>,
    ),
  );

test('a tested provider is stored at once and switched on, everything else waits for the save', async () => {
  await open();
  await pressOn('[data-provider="deepseek"]');
  await type('#deepseek-apiKey', 'sk-1');
  // Typing alone stores nothing. The provider may be absent or have an empty key, and both count
  // as not stored.
  expect(providers().deepseek?.apiKey ?? '').toBe('');
  await pressOn('[data-provider="anthropic"]');
  await type('#anthropic-apiKey', 'sk-2');
  // Goes back to the first provider, so that its test runs while the other one has an unsaved key.
  await pressOn('[data-provider="deepseek"]');
  await press('Test connection');
  expect(document.body.textContent).toContain('Connection successful');
  expect(document.body.textContent).not.toContain('Set up a model first');
  expect(providers().deepseek).toMatchObject({ enabled: true, apiKey: 'sk-1' });
  // The successful test stored its own provider and left the other's key waiting.
  expect(providers().anthropic.apiKey).toBe('');

  await press('Save');
  // The key is saved, but the provider stays off because it was neither tested nor switched on.
  expect(providers().anthropic).toMatchObject({ enabled: false, apiKey: 'sk-2' });
  expect(onClose).toHaveBeenCalledTimes(1);
});

test('whoever misses a model can sign in instead, which closes the settings', async () => {
  await open();
  const onSignIn = vi.fn();
  // The sign-in is offered through a prop, so the open dialog is drawn again with it.
  await draw({ initialTab: 'model', onSignIn });
  await press('Sign in');
  expect(onSignIn).toHaveBeenCalledOnce();
  expect(onClose).toHaveBeenCalledOnce();
});

test('a failed test says status and reason, and stores nothing', async () => {
  answer = () => ({ ...ANSWER, ok: false, status: 401, data: { error: { message: 'Wrong key' } } });
  await open();
  await pressOn('[data-provider="deepseek"]');
  await type('#deepseek-apiKey', 'sk-1');
  await press('Test connection');
  expect(document.body.textContent).toContain('Connection failed: 401');
  expect(document.body.textContent).toContain('Wrong key');
  // The rejected key stays in its field to be corrected, although it isn't stored.
  expect(find<HTMLInputElement>('#deepseek-apiKey').value).toBe('sk-1');
  expect(providers().deepseek?.apiKey ?? '').toBe('');
});

test('a server that never answers has failed the test after two minutes', async () => {
  answer = () => new Promise(() => {});
  await open();
  await pressOn('[data-provider="deepseek"]');
  await type('#deepseek-apiKey', 'sk-1');
  // The fake clock has to be in place before the press, as a deadline set on the real one wouldn't
  // move with it.
  vi.useFakeTimers();
  await press('Test connection');
  await act(() => vi.advanceTimersByTimeAsync(120_000));
  vi.useRealTimers();
  expect(document.body.textContent).toContain('did not answer within 2 minutes');
});

test('a save keeps what the main process wrote meanwhile', async () => {
  await open();
  await type('#custom_0-apiKey', 'new');
  // Written behind the dialog's back after it has read its config. A save that wrote back its own
  // copy would lose both values.
  stored.app_config.providers.minimax = custom({ oauthAccessToken: 'fresh' });
  stored.app_config.useSystemProxy = true;
  await press('Save');
  expect(providers().minimax.oauthAccessToken).toBe('fresh');
  expect(providers().custom_0.apiKey).toBe('new');
  expect(stored.app_config.useSystemProxy).toBe(true);
});

test('what could not be stored keeps the settings open, with the reason', async () => {
  await open('general');
  await press('Use the system proxy');
  // Replaced after the opening, so that reading has worked and just the write fails.
  installTestBridge({ 'store:set': () => Promise.reject(new Error('disk full')) }, stored);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await press('Save');
  expect(find('[role="alert"]').textContent).toContain('disk full');
  expect(onClose).not.toHaveBeenCalled();
});

test('a save that fails after the settings were closed is told all the same', async () => {
  let fail = (_error: Error) => {};
  const toast = vi.fn();
  const stop = onWindowEvent('app:showToast', toast);
  await open('general');
  await press('Use the system proxy');
  // Keeps the write pending and hands its `reject` to the test, which can then fail it after the
  // dialog is gone.
  installTestBridge({ 'store:set': () => new Promise((_, reject) => (fail = reject)) }, stored);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await press('Save');
  // With the dialog unmounted, no alert in it can show the failure, so a toast has to.
  await act(async () => root.render(null));
  await act(async () => fail(new Error('disk full')));
  expect(toast).toHaveBeenCalledExactlyOnceWith({ error: expect.stringContaining('disk full') });
  stop();
});

test('Escape empties the filter before it closes the settings', async () => {
  await open();
  await type('[type="search"]', 'deep');
  const pressEscape = () =>
    act(async () => {
      // It has to bubble to reach handlers further up, and `preventDefault` has an effect on
      // cancelable events alone.
      const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
      find('[type="search"]').dispatchEvent(event);
    });
  await pressEscape();
  expect(find<HTMLInputElement>('[type="search"]').value).toBe('');
  expect(onClose).not.toHaveBeenCalled();
  await pressEscape();
  expect(onClose).toHaveBeenCalledTimes(1);
});

test('Escape asks before it drops changes, Cancel drops them', async () => {
  await open('general');
  await press('Use the system proxy');
  // Sent to the dialog element itself, so it needs no bubbling to be heard there.
  await act(async () => find('[role="dialog"]').dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })));
  expect(onClose).not.toHaveBeenCalled();
  await press('Keep editing');
  expect(document.querySelector('[role="alertdialog"]')).toBeNull();
  await pressOn('header [aria-label="Close"]');
  await press('Discard');
  expect(onClose).toHaveBeenCalledTimes(1);
  // `onClose` is a mock, so the dialog is still drawn after "Discard" and its question has to be
  // put away before "Cancel" can be pressed.
  await press('Keep editing');
  await press('Cancel');
  expect(onClose).toHaveBeenCalledTimes(2);
  // Two ways of leaving were taken, and neither stored the change.
  expect(stored.app_config.useSystemProxy).not.toBe(true);
});

test('whoever goes elsewhere in the window is asked before changes are dropped', async () => {
  await open('general');
  await press('Use the system proxy');
  // A new `leaveRequestId` is how the window asks the open dialog to close.
  await draw({ initialTab: 'general', leaveRequestId: 1 });
  expect(onClose).not.toHaveBeenCalled();
  await press('Keep editing');
  // The second press switches the proxy back. Nothing is left to lose, so the next request closes
  // without a question.
  await press('Use the system proxy');
  await draw({ initialTab: 'general', leaveRequestId: 2 });
  expect(onClose).toHaveBeenCalledTimes(1);
});

test('a provider without its key asks for it instead of going on', async () => {
  vi.useFakeTimers();
  await open();
  await press('Enable DeepSeek');
  // Runs 80 ms of the fake clock, so that a focus set by a timer has happened before it is
  // checked.
  await act(async () => void vi.advanceTimersByTime(80));
  vi.useRealTimers();
  expect(document.activeElement?.id).toBe('deepseek-apiKey');
  expect(named('Enable DeepSeek').getAttribute('aria-checked')).toBe('false');
  expect(find('[role="alert"]').textContent).toBe('Set up an API key first');
  await type('#deepseek-apiKey', 'k');
  // Typing must clear the message without taking the focus out of the field.
  expect(document.activeElement?.id).toBe('deepseek-apiKey');
  expect(find('[role="alert"]')).toBeNull();
  await press('Enable DeepSeek');
  expect(named('Enable DeepSeek').getAttribute('aria-checked')).toBe('true');
});

test('deleting a custom provider is stored at once, and nothing else with it', async () => {
  await open();
  await pressOn('[data-provider="deepseek"]');
  await type('#deepseek-apiKey', 'sk-1');
  await press('Delete');
  // The first press opens the confirmation, and this one hits the button inside it.
  await press('Delete');
  expect(providers().custom_0).toBeUndefined();
  expect(providers().deepseek?.apiKey ?? '').toBe('');
});

test('the theme in use is marked, also when it changes without a press', async () => {
  const marked = () => find('[aria-pressed="true"]').textContent;
  await open('appearance');
  await press('Ember');
  expect(marked()).toBe('Ember');
  // Changes the theme through the service, as other parts of the window could, so the mark has to
  // follow the service and not the press.
  await act(async () => void (await themeService.selectDefaultThemeById('paper')));
  expect(marked()).toBe('Paper');
});

test('font sizes are tried at once and go back unless they are saved', async () => {
  const size = () => document.documentElement.style.getPropertyValue('--crubel-ui-font-size');
  await open('appearance');
  await pressOn('[aria-label="Text size"] [aria-label="Larger"]');
  expect(size()).toBe('15px');
  // Closes without a save, which has to take the tried size of 15px back to 14px.
  await act(async () => root.render(null));
  expect(size()).toBe('14px');
});

/**
 * Read when `saveText` runs, so one and the same page can first fail and later succeed.
 */
let problem: string | undefined;
const saveText = vi.fn(async (_text: string) => {
  if (problem) throw new Error(problem);
});
/**
 * The smallest page that takes part in the save: it reports a change as long as its text isn't
 * empty, and hands over how to save it.
 */
function TestPage() {
  const [text, setText] = useState('');
  usePendingChange(text !== '', () => saveText(text));
  return <input id="test" value={text} onChange={event => setText(event.target.value)} />;
}

test('a page joins by one line, keeps what was typed, and is shown when its changes cannot be saved', async () => {
  // The list is shared by the whole module, so the page is taken out again at the end. Its order
  // of 15 places it between "General" and "Appearance".
  SETTINGS_PAGES.push({ key: 'test', label: 'search', icon: null, order: 15, Page: TestPage, shortcuts: [] });
  // A page that isn't shown stays mounted under a `hidden` ancestor, which is how its text
  // survives a change of tab.
  const isShown = () => !find('#test').closest('[hidden]');
  problem = 'No address';
  await open('test');
  const tabs = [...document.querySelectorAll('[role="tab"]')].map(tab => tab.textContent);
  expect(tabs.slice(0, 3)).toEqual(['General', 'Search', 'Appearance']);
  await type('#test', 'x');
  // The tabs react to `mousedown`, so a click alone wouldn't switch. The first tab is "General",
  // which has the proxy switch.
  await act(async () => find('[role="tab"]').dispatchEvent(new MouseEvent('mousedown', { bubbles: true })));
  await press('Use the system proxy');
  expect(isShown()).toBe(false);

  await press('Save');
  expect(find('[role="alert"]').textContent).toContain('No address');
  // The failed save has brought its page back to the front, beside the message.
  expect(isShown()).toBe(true);
  // One page's failure doesn't hold back what the others had to store.
  expect(stored.app_config.useSystemProxy).toBe(true);
  expect(onClose).not.toHaveBeenCalled();

  problem = undefined;
  await press('Save');
  // The text typed before the change of tab and the failed save is still what gets saved.
  expect(saveText.mock.lastCall).toEqual(['x']);
  expect(onClose).toHaveBeenCalledOnce();
  SETTINGS_PAGES.pop();
});
