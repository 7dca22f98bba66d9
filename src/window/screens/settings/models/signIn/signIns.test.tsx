// @vitest-environment happy-dom
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config/configService';
import { i18nService } from '@window/services/i18n';
import { store } from '@window/state/store';
import { act, type RefObject } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type PendingChange, SettingsDialogProvider } from '../../page';
import { ModelSettingsSection } from '../ModelSettingsSection';

// React expects this flag wherever act is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const CODE = { userCode: 'AB-12', verificationUri: 'https://page.example', deviceCode: 'd', interval: 5, expiresIn: 9 };
const good = { success: true };
let root: Root;
/**
 * The test bridge works on this object, so tests can read what was really stored and change it as
 * another window would.
 */
let stored: Record<string, any>;
/**
 * The section's change that waits for "Save", caught when it registers with the dialog.
 */
let pending: RefObject<PendingChange>;
let bridge: ReturnType<typeof installTestBridge>;

const providers = () => stored.app_config.providers;
const asked = (channel: string) => bridge.calls.filter(call => call.channel === channel).length;
const text = () => document.body.textContent;
/**
 * Finds buttons by their text and switches by their label. The result is undefined if there is
 * none, so a click on it fails the test.
 */
const named = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, [role="switch"]')].find(
    element => element.textContent === name || element.getAttribute('aria-label') === name,
  )!;
const press = (name: string) => act(async () => named(name).click());
const show = (key: string) => act(async () => document.querySelector<HTMLElement>(`[data-provider="${key}"]`)!.click());

beforeEach(() => {
  i18nService.setLanguage('en', { persist: false });
  stored = { app_config: { language: 'en', language_initialized: true } };
});

async function open(handlers: Handlers) {
  // With these services neither MiniMax nor xAI offers a sign-in; ChatGPT and GitHub don't depend
  // on them.
  const services = { minimax: null, xai: false };
  bridge = installTestBridge(
    { 'app:getServices': () => services, 'shell:openExternal': () => good, ...handlers },
    stored,
  );
  // The settings have to be loaded before the section is rendered from them.
  await configService.init();
  const dialog = {
    pages: [],
    isPageShown: true,
    fail: vi.fn(),
    notify: vi.fn(),
    clearBanners: vi.fn(),
    openPage: vi.fn(),
    // Keeps the reference, not its present value, so tests see later changes through it.
    addPendingChange(change: RefObject<PendingChange>) {
      pending = change;
      return () => {};
    },
    setHasMainButton: vi.fn(),
  };
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () =>
    root.render(
      <Provider store={store}>
        <SettingsDialogProvider value={dialog}>
          <ModelSettingsSection />
        </SettingsDialogProvider>
      </Provider>,
    ),
  );
  // Unmounting also runs the cleanup of the sign-ins, which ends those still running.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
}

test('stores a ChatGPT account at once, beside what others have stored meanwhile', async () => {
  let status: object = { loggedIn: false };
  await open({
    'openai-codex-oauth:start': () => {
      // Another window stores a key while the sign-in is running. Storing the account afterwards
      // must not write old settings over it.
      stored.app_config.providers.deepseek.apiKey = 'of another window';
      status = { loggedIn: true, email: 'ann@example.com' };
      return good;
    },
    'openai-codex-oauth:status': () => status,
  });
  await press('Enable OpenAI');
  expect(text()).toContain('Set up an API key or sign in first');
  await press('Sign in with ChatGPT instead');
  await press('Use an API key instead');
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('openai-apiKey'));
  await press('Sign in with ChatGPT instead');
  expect(document.activeElement?.textContent).toBe('Sign in with ChatGPT');
  await press('Sign in with ChatGPT');
  expect(text()).toContain('Signed in to ChatGPT as ann@example.com');
  expect(text()).not.toContain('Test connection');
  // A ChatGPT sign-in is stored at once, so nothing is left for "Save".
  expect(pending.current.hasChanges).toBe(false);
  expect(providers().openai).toMatchObject({ enabled: true, authType: 'oauth' });
  expect(providers().deepseek.apiKey).toBe('of another window');

  await press('Use an API key instead');
  // The choice of a key does wait for "Save": there is a pending change, but the stored type is
  // still the account's.
  expect([pending.current.hasChanges, providers().openai.authType]).toEqual([true, 'oauth']);
  await press('Sign in with ChatGPT instead');
  expect(text()).toContain('Signed in to ChatGPT as ann@example.com');
  // Going back found the account still signed in, so no second login was started.
  expect(asked('openai-codex-oauth:start')).toBe(1);

  // The bridge now reports the account as signed out. The error from a running session makes the
  // section show that.
  status = { loggedIn: false };
  await act(async () => bridge.emit('cowork:stream:error', { sessionId: 's', error: 'The sign-in has ended' }));
  expect(text()).toContain('This sign-in is not valid any more');
  expect(named('Sign in with ChatGPT')).toBeDefined();
});

test('a double click does not cancel, and a user without the page can open it again or copy its address', async () => {
  // Never resolves, so the sign-in stays pending for the whole test.
  const start = vi.fn(() => new Promise(() => {}));
  await open({
    'openai-codex-oauth:start': start,
    'openai-codex-oauth:cancel': () => good,
    'openai-codex-oauth:status': () => ({ loggedIn: false }),
  });
  await show('openai');
  await press('Sign in with ChatGPT instead');
  await press('Sign in with ChatGPT');
  await act(async () => bridge.emit('openai-codex-oauth:login-page', 'https://chat.example/login'));
  expect(text()).toContain('https://chat.example/login');
  // A detail of 2 marks the second click of a double click, which may land on "Cancel" when that
  // button takes the place of the first.
  await act(async () => named('Cancel').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 })));
  await press('Open the page again');
  const channels = bridge.calls.map(({ channel }) => channel).filter(channel => /:(start|cancel)$/.test(channel));
  // The one cancel comes from opening the page again, which aborts the first login before starting
  // another. The double click has added none.
  expect(channels.map(channel => channel.split(':')[1])).toEqual(['start', 'cancel', 'start']);
});

test('signs out of GitHub again when the user does not save', async () => {
  const signOut = vi.fn(() => good);
  await open({
    'github-copilot:request-device-code': () => CODE,
    'github-copilot:poll-for-token': () => ({ ...good, token: 't', baseUrl: 'https://a.example', githubUser: 'ann' }),
    'github-copilot:status': () => ({ loggedIn: true, githubUser: 'ann' }),
    'github-copilot:sign-out': signOut,
  });
  // Copilot takes no key, so switching it on starts the sign-in directly.
  await press('Enable GitHub Copilot');
  expect(text()).toContain('Signed in to GitHub as ann');
  expect(pending.current.hasChanges).toBe(true);
  // The account is known to the main process, but the settings don't contain it before "Save".
  expect(providers()['github-copilot'].authType).toBeUndefined();
  // Removes the section as closing the settings would. Its cleanup finds no stored account for the
  // unsaved sign-in and signs out.
  await act(async () => root.render(null));
  expect(signOut).toHaveBeenCalledOnce();
});

test('keeps an account that could not be signed out, and says why', async () => {
  // The failed sign-out is logged as an error, which would clutter the test's output.
  vi.spyOn(console, 'error').mockReturnValue();
  stored.app_config.providers = { 'github-copilot': { enabled: true, apiKey: '', baseUrl: '', authType: 'oauth' } };
  await open({
    'github-copilot:status': () => ({ loggedIn: true }),
    'github-copilot:sign-out': () => ({ success: false, error: 'disk full' }),
  });
  await press('Sign out');
  expect(text()).toContain('disk full');
  expect(text()).toContain('Signed in to GitHub');
  // The failure is thrown before the settings are changed, so the provider stays enabled with its
  // account.
  expect(providers()['github-copilot']).toMatchObject({ enabled: true, authType: 'oauth' });
});

// Both providers have a sign-in of their own, but the default services of the helper don't offer
// it.
test('offers only the field for a key where signing in is not possible', async () => {
  await open({});
  for (const key of ['minimax', 'xai']) {
    await show(key);
    expect(document.getElementById(`${key}-apiKey`)?.tagName).toBe('INPUT');
    expect(text()).not.toContain('Sign in with');
  }
});
