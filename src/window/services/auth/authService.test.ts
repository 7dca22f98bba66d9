// @vitest-environment happy-dom
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { configService } from '../config';
import { onWindowEvent } from '../windowEvents';
import { authService } from './authService';

/**
 * The two addresses differ so that a test can tell a page on the portal from an answer of the
 * service. The fallback login page is built from the portal address plus /login.
 */
const SERVICE = { api: 'https://account.example.com', portal: 'https://portal.example.com' };
const ANN = { zemid: 'ann' };
const BEN = { zemid: 'ben' };
const quota = { planName: 'Free' };
/**
 * Has no accessible field, which the models helper below reads as accessible.
 */
const OWN = { id: 'own', name: 'Own', providerKey: 'custom_0' };

/**
 * Replaced by each call of open, so calls and emitted events belong to the bridge opened last. A
 * test that opens a second one in the middle counts from zero again.
 */
let bridge: ReturnType<typeof installTestBridge>;
let toasts: unknown[];
let releaseToasts: () => void;

/** A main process in which Ann is signed in. */
function open(handlers: Handlers = {}, config = {}) {
  // Handlers given by a test are spread last and so replace the defaults of the same channel. The
  // default catalog holds one usable entry: ' hosted ' is trimmed to hosted, while the number 7
  // and null are dropped by the mapping.
  bridge = installTestBridge(
    {
      'app:getServices': () => ({ account: SERVICE }),
      'auth:getPendingCallback': () => null,
      'auth:getUser': () => ({ success: true, status: 'authenticated', user: ANN, quota }),
      'auth:getModels': () => ({ success: true, models: [{ modelId: 'hosted', modelName: 'Hosted' }] }),
      'auth:getPricingCatalog': () => ({ success: true, textModels: [{ modelId: ' hosted ' }, { modelId: 7 }, null] }),
      'auth:getQuota': () => ({ success: true, quota }),
      'auth:getProfileSummary': () => ({ success: true, data: { id: 1 } }),
      'auth:logout': () => ({ success: true }),
      ...handlers,
    },
    { app_config: { language: 'en', language_initialized: true, ...config } },
  );
}

const auth = () => store.getState().auth;
/**
 * Pairs of id and accessible, in the order of the list. A missing flag counts as true, so false
 * marks the models that come from the public price catalog.
 */
const models = () => store.getState().model.availableModels.map(({ id, accessible }) => [id, accessible !== false]);
const signedOut = () => ({ success: false, status: 'unauthenticated', hasCredentials: false });
/**
 * The tokens still exist, but the service cannot confirm them. The window then keeps showing the
 * cached user instead of signing out.
 */
const unreachable = () => ({
  success: false,
  status: 'temporarily_unavailable',
  hasCredentials: true,
  cachedUser: ANN,
});
const asked = (channel: string) => bridge.calls.filter(call => call.channel === channel).length;
/**
 * Lets work finish that the service starts without awaiting it, such as the profile summary or the
 * catalog. It needs the real clock: under fake timers it would wait until somebody advances them.
 */
const settled = () => new Promise(resolve => setTimeout(resolve));

beforeEach(() => {
  for (const level of ['info', 'warn', 'debug'] as const) vi.spyOn(console, level).mockReturnValue();
  // The store is shared by all tests here, so the models left by the test before are replaced:
  // first the own ones, then those of the account.
  store.dispatch(modelSlice.actions.setAvailableModels([OWN]));
  store.dispatch(modelSlice.actions.clearServerModels());
  toasts = [];
  releaseToasts = onWindowEvent('app:showToast', toast => toasts.push(toast));
});
afterEach(() => {
  // Comes before the real timers return, so that a pending retry is cleared on the clock it was
  // set on. It also drops a login promise still held for the double-click time, which the next
  // login test would otherwise get back.
  authService.destroy();
  releaseToasts();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('without an account service nothing is asked', async () => {
  open({ 'app:getServices': () => ({ account: null }) });
  await authService.init();
  // The exact list proves that init stops after the services are known: no pending code, no user
  // and no models are asked for.
  expect(bridge.calls.map(({ channel }) => channel)).toEqual(['app:getServices']);
  expect(auth()).toMatchObject({ service: null, isLoggedIn: false, isLoading: false });
});

describe('at the start', () => {
  test('the session is restored with its models ahead of the own ones', async () => {
    open();
    await authService.init();
    expect(auth()).toMatchObject({ service: SERVICE, isLoggedIn: true, isLoading: false, user: ANN, quota });
    expect(models()).toEqual([
      ['hosted', true],
      ['own', true],
    ]);
  });

  // The catalog's answer is held back by hand. If init awaited the catalog, it would never resolve
  // here and the test would time out.
  test('who is signed out sees what an account would offer, and the start does not wait for it', async () => {
    let sendPrices!: (answer: unknown) => void;
    open({
      'auth:getUser': signedOut,
      'auth:getPricingCatalog': () => new Promise(resolve => (sendPrices = resolve)),
    });
    await authService.init();
    expect(auth()).toMatchObject({ isLoggedIn: false, isLoading: false, sessionStatus: 'unauthenticated' });
    // The entry has neither a name nor a provider, so the name falls back to the trimmed id and
    // the provider to the maker's name.
    sendPrices({ success: true, textModels: [{ modelId: ' hosted ', costMultiplier: -1 }, { modelId: 7 }, null] });
    await settled();
    expect(models()).toEqual([
      ['hosted', false],
      ['own', true],
    ]);
    expect(store.getState().model.availableModels[0]).toMatchObject({ name: 'hosted', provider: 'Kelvra Vorlo Code' });
  });

  test('a code that waits signs the user in; if it is refused, the session is restored', async () => {
    // The cast to object widens the return type, so that the same mock can later return a refusal,
    // which has other fields.
    const exchange = vi.fn(() => ({ success: true, user: BEN, quota }) as object);
    open({ 'auth:getPendingCallback': () => 'code', 'auth:exchange': exchange });
    await authService.init();
    expect(exchange).toHaveBeenCalledWith({ code: 'code' });
    // Ben and not Ann: after a successful exchange init does not ask getUser, which would have
    // answered with Ann.
    expect(auth().user).toEqual(BEN);

    // A second init first releases the listeners of the first. The refused code makes
    // handleCallback return false, which leads on to getUser and so to Ann.
    exchange.mockReturnValue({ success: false, error: 'The code has expired.' });
    await authService.init();
    expect(auth().user).toEqual(ANN);
    expect(toasts).toEqual([{ error: expect.stringContaining('The code has expired.') }]);
  });

  test('an unreachable service leaves the user signed in, and is asked again until it answers', async () => {
    // Must come before init, or the retry would be set on the real clock and advancing the fake
    // one would not reach it.
    vi.useFakeTimers();
    const getUser = vi.fn<() => object>(unreachable);
    open({ 'auth:getUser': getUser });
    await authService.init();
    expect(auth()).toMatchObject({ isLoggedIn: true, sessionStatus: 'temporarily_unavailable', user: ANN });
    getUser.mockReturnValue({ success: true, user: ANN, quota });
    // The retry is due after 10 s, well within these 30 s. The further 90 s would hold nine more
    // if success did not end them, so two calls in all are the first question and one retry.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(auth().sessionStatus).toBe('authenticated');
    await vi.advanceTimersByTimeAsync(90_000);
    expect(getUser).toHaveBeenCalledTimes(2);
  });

  test('models that could not be loaded are asked for again until they are there', async () => {
    vi.useFakeTimers();
    const getModels = vi.fn<() => object>(() => ({ success: false, error: 'HTTP 500' }));
    open({ 'auth:getModels': getModels });
    await authService.init();
    expect(models()).toEqual([['own', true]]);
    getModels.mockReturnValue({ success: true, models: [{ modelId: 'hosted' }] });
    await vi.advanceTimersByTimeAsync(90_000);
    expect(models()[0]).toEqual(['hosted', true]);
    // One call came from init and one from the retry 10 s later. A loaded list sets no new retry.
    expect(getModels).toHaveBeenCalledTimes(2);

    getModels.mockReturnValue({ success: false, error: 'HTTP 500' });
    // This third call fails and sets another retry. Signing out clears it, so the count stays at
    // three however long the clock runs.
    await authService.loadServerModels();
    await authService.logout();
    await vi.advanceTimersByTimeAsync(90_000);
    expect(getModels).toHaveBeenCalledTimes(3);
  });
});

test('a session that ends tells the user once and takes its models along', async () => {
  open();
  await authService.init();
  // Neither expired nor unauthenticated, so the listener leaves the state alone.
  bridge.emit('auth:sessionChanged', { status: 'authenticated' });
  expect(auth().isLoggedIn).toBe(true);
  bridge.emit('auth:sessionChanged', { status: 'expired', reason: 'refresh_rejected' });
  // Checked before anything is awaited: the account's models go at once, and the catalog's
  // inaccessible ones arrive later.
  expect(models()).toEqual([['own', true]]);
  await settled();
  expect(auth()).toMatchObject({ isLoggedIn: false, sessionStatus: 'expired', user: null, profileSummary: null });
  expect(models()[0]).toEqual(['hosted', false]);
  expect(toasts).toHaveLength(1);
});

test('a sign-out in another window counts here too', async () => {
  open();
  await authService.init();
  bridge.emit('auth:sessionChanged', { status: 'unauthenticated', reason: 'user_logout' });
  expect(auth()).toMatchObject({ isLoggedIn: false, sessionStatus: 'unauthenticated' });
  // Unlike an expiry, a sign-out that the user asked for elsewhere shows no message.
  expect(toasts).toEqual([]);
});

test('who cannot be signed out stays signed in and knows why', async () => {
  open({ 'auth:logout': () => ({ success: false, error: 'The disk is full.' }) });
  await authService.init();
  expect(await authService.logout()).toBe(false);
  expect(auth().isLoggedIn).toBe(true);
  expect(toasts).toEqual([{ error: expect.stringContaining('The disk is full.') }]);
});

test('answers about an earlier session are dropped', async () => {
  // Collects the resolvers of the three questions, so that their answers can be sent after the
  // sign-out.
  const late: ((answer: unknown) => void)[] = [];
  const answerLate = () => new Promise(resolve => late.push(resolve));
  open({ 'auth:exchange': () => ({ success: true, user: BEN, quota }) });
  await authService.init();
  // Lets the profile request that init left running finish first, so that it cannot mix with the
  // questions below.
  await settled();
  open({ 'auth:getUser': answerLate, 'auth:getModels': answerLate, 'auth:getProfileSummary': answerLate });
  // Each question notes the session number when it starts. The sign-out raises that number, so the
  // answers no longer match, although they report success.
  const questions = [authService.refreshAuthState(), authService.loadServerModels(), authService.fetchProfileSummary()];
  await authService.logout();
  // One object serves all three questions: it carries the user, the models and the profile data
  // together.
  for (const send of late)
    send({ success: true, user: ANN, quota, models: [{ modelId: 'late' }], data: { id: 'late' } });
  await Promise.all(questions);
  await settled();
  expect(auth()).toMatchObject({ isLoggedIn: false, user: null, profileSummary: null });
  expect(models()).toEqual([
    ['hosted', false],
    ['own', true],
  ]);
});

test('a second account takes the place of the first', async () => {
  open({
    'auth:exchange': () => ({ success: true, user: BEN, quota }),
  });
  await authService.init();
  await settled();
  // The service sent the number 1, which is read as the text '1'.
  expect(auth().profileSummary?.id).toBe('1');
  // Ben's models and profile cannot be loaded, so anything still shown would be left over from
  // Ann.
  open({
    'auth:exchange': () => ({ success: true, user: BEN, quota }),
    'auth:getModels': () => ({ success: false, error: 'HTTP 500' }),
    'auth:getProfileSummary': () => ({ success: false, error: 'HTTP 500' }),
  });
  await authService.handleCallback('code');
  expect(auth()).toMatchObject({ isLoggedIn: true, user: BEN, profileSummary: null });
  expect(models()).toEqual([['own', true]]);
});

test('the window in front asks for news, but not all the time', async () => {
  open();
  await authService.init();
  await settled();
  const before = asked('auth:getQuota');
  const state = { isFocused: false, isMaximized: false, isFullscreen: false };
  bridge.emit('window:state-changed', state);
  expect(asked('auth:getQuota')).toBe(before);
  // The first event refreshes, the second falls within the 30 s limit. That time is kept in the
  // service and is not reset by destroy, so an earlier test that focuses the window would change
  // this count.
  for (const _ of [1, 2]) bridge.emit('window:state-changed', { ...state, isFocused: true });
  expect(asked('auth:getQuota')).toBe(before + 1);
  // A notice of changed quota skips the limit and asks at once.
  bridge.emit('auth:quotaChanged');
  expect(asked('auth:getQuota')).toBe(before + 2);
});

describe('signing in', () => {
  test.each([
    ['the address that the service names', { ok: true, data: { data: { value: ' https://login.example.com ' } } }],
    ["the portal's page otherwise", { ok: false, data: null }],
  ])('opens %s', async (_, answer) => {
    const login = vi.fn(() => ({ success: true }));
    open({ 'api:fetch': () => answer, 'auth:login': login });
    await authService.init();
    // Both calls share one promise, so a double click opens one page.
    await Promise.all([authService.login(), authService.login()]);
    const loginUrl = answer.ok ? 'https://login.example.com' : 'https://portal.example.com/login';
    expect(login).toHaveBeenCalledExactlyOnceWith({ loginUrl });
    expect(toasts).toEqual([]);
  });

  test('says why no browser opens', async () => {
    open({ 'auth:login': () => ({ success: false, error: 'No browser.' }) });
    await authService.init();
    await authService.login();
    expect(toasts).toEqual([{ error: expect.stringContaining('No browser.') }]);
  });
});

describe('the default model', () => {
  // What the configuration keeps, as provider/model, whereas shown reads what the store has
  // selected. The two must agree.
  const stored = () => {
    const { defaultModel, defaultModelProvider } = configService.getConfig().model;
    return `${defaultModelProvider}/${defaultModel}`;
  };
  const shown = () => store.getState().model.defaultSelectedModel.id;

  test("a new user's first prompt goes to a model of the account, and to an own one after signing out", async () => {
    open();
    // A new user has no own model, so the one that was set before the test is taken out again.
    store.dispatch(modelSlice.actions.setAvailableModels([]));
    await configService.init();
    await authService.init();
    expect([shown(), stored()]).toEqual(['hosted', 'crubelai-server/hosted']);

    store.dispatch(modelSlice.actions.setAvailableModels([OWN]));
    await authService.logout();
    // The new default is settled without logout waiting for it. The catalog brings hosted back,
    // but as inaccessible, and the default stays on the own model.
    await settled();
    expect([shown(), stored()]).toEqual(['own', 'custom_0/own']);
  });

  test('stays what the user has chosen', async () => {
    // The account's hosted model stands ahead in the list, yet it must not displace a choice
    // already stored.
    open({}, { model: { defaultModel: 'own', defaultModelProvider: 'custom_0', availableModels: [] } });
    await configService.init();
    await authService.init();
    expect([shown(), stored()]).toEqual(['own', 'custom_0/own']);
  });
});
