// @vitest-environment happy-dom

import type { AppConfig } from '@shared/app/appConfig';
import type { CodingPlanOverview } from '@shared/codingPlanAccount/records';
import { findButton, openSettings, pressButton } from '@support/settingsDialog';
import { typeInto } from '@support/typeInto';
import { configService } from '@window/services/config/configService';
import { authSlice } from '@window/state/authSlice';
import { store } from '@window/state/store';
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { resolveCodingPlanDefaultModel } from './configureKey';
import { describeQuota, describeUsage, formatCount, formatMoment } from './format';

const { setAccountService } = authSlice.actions;
const ACCOUNT = { id: '1', email: 'ann@a.example', name: 'Ann' };
/**
 * One plan with one key, so the button "Use the key Team" is unique on the page.
 */
const OVERVIEW: CodingPlanOverview = {
  plans: [{ planName: 'Pro', keys: [{ tokenId: 7, name: 'Team', keyMasked: 'sk-…1' }] }],
  unboundKeys: [],
};
const CONFIGURED = {
  credentialRef: 'coding-plan-account-key',
  tokenId: 7,
  models: [{ id: 'm', name: 'M', contextWindow: 9 }],
};

/**
 * What the account service replies, by the name of the request. A sign-in has no default, so a
 * test that gets as far as asking must set one.
 */
let answers: Record<string, unknown>;
/**
 * Changes as the page saves, so it is read again after each step; values taken out earlier are out
 * of date.
 */
let stored: Record<string, any>;

const done = (data: unknown) => ({ success: true, data });
const failed = (errorCode: string) => ({ success: false, errorCode });
/**
 * The tabs react to the mouse being pressed, so a plain click event would not be enough here.
 */
const openTab = (text: string) =>
  act(async () => void findButton(text).dispatchEvent(new MouseEvent('mousedown', { bubbles: true })));
const type = (selector: string, value: string) => typeInto(document.querySelector<HTMLInputElement>(selector)!, value);
const alerts = () => [...document.querySelectorAll('[role="alert"]')].map(({ textContent }) => textContent);

beforeEach(() => {
  answers = {
    getOverview: done({ account: ACCOUNT, overview: OVERVIEW }),
    configure: done(CONFIGURED),
    logout: done(null),
  };
  // The page is offered only while an account service is set, so each test starts with one.
  store.dispatch(setAccountService({ api: 'https://a.example', portal: 'https://a.example' }));
});
// The store is shared by all tests of the file, so the service must be taken away again.
afterEach(() => act(async () => void store.dispatch(setAccountService(null))));

async function open(initialTab = 'codingPlan', config?: Partial<AppConfig>) {
  const names = ['getOverview', 'configure', 'login', 'logout'];
  // Each handler looks up its answer when it is called, not when it is made. A test can therefore
  // replace an answer after the dialog has been opened.
  const handlers = Object.fromEntries(names.map(name => [`coding-plan-account:${name}`, () => answers[name]]));
  ({ stored } = await openSettings(initialTab, handlers, config));
}

test('a key is put to use at once, beside changes of other providers that wait for "Save"', async () => {
  await open('model');
  await act(async () => document.querySelector<HTMLElement>('[data-provider="deepseek"]')!.click());
  // This is left as a draft on purpose. It must neither be stored by the choice of the key nor be
  // lost through it.
  await type('#deepseek-apiKey', 'sk-1');
  await openTab('Coding plan');
  expect(store.getState().auth.codingPlanAccount).toEqual(ACCOUNT);
  await pressButton('Use the key Team');
  expect(findButton('In use').getAttribute('aria-disabled')).toBe('true');
  const { providers, model, api } = stored.app_config;
  // The key itself is not in the settings: apiKey is empty, and credentialRef says under which
  // name it is kept.
  expect(providers['kelvra-coding']).toMatchObject({
    enabled: true,
    apiKey: '',
    credentialRef: 'coding-plan-account-key',
    codingPlanTokenId: 7,
    models: [{ id: 'm', name: 'M', contextWindow: 9, supportsImage: false }],
  });
  expect(model).toMatchObject({ defaultModel: 'm', defaultModelProvider: 'kelvra-coding' });
  expect(api).toEqual({ key: '', baseUrl: providers['kelvra-coding'].baseUrl });
  // Still empty, although the text was typed before the key was chosen: only "Save" may store the
  // draft.
  expect(providers.deepseek.apiKey).toBe('');

  await openTab('Models');
  expect(document.querySelector('[aria-current="true"]')!.textContent).toContain('Official coding plan');
  await pressButton('Save');
  expect(stored.app_config.providers.deepseek.apiKey).toBe('sk-1');
  // Saving the drafts must not put back the provider as it was when the dialog was opened.
  expect(stored.app_config.providers['kelvra-coding'].enabled).toBe(true);
});

test('the same key can be chosen again once its provider is switched off', async () => {
  const providers = {
    'kelvra-coding': { credentialRef: CONFIGURED.credentialRef, codingPlanTokenId: 7, enabled: true },
  };
  await open('codingPlan', { providers: providers as never });
  // The label with the key's name is absent while the key is in use, so finding no such button
  // means that the row is marked.
  expect(findButton('Use the key Team')).toBeUndefined();
  // The token id stays in the settings, and only the switch changes. This shows that the id alone
  // does not mark a key as in use.
  providers['kelvra-coding'].enabled = false;
  await act(() => configService.updateConfig({ providers: providers as never }));
  expect(findButton('Use the key Team')).toBeDefined();
});

// The first two codes have a text of their own. The third has none among the failures of choosing
// a key and gets the general one, although loading the plans has its own text for it.
test.each([
  ['plan_key_rejected', 'The coding plan does not accept this key, or it has no models. Choose another one.'],
  ['secure_storage_unavailable', expect.stringContaining('key store')],
  ['network_error', 'This key could not be set up. Try again.'],
])('a key that cannot be used because of %s changes nothing', async (errorCode, text) => {
  answers.configure = failed(errorCode);
  await open();
  await pressButton('Use the key Team');
  expect(alerts()).toEqual([text]);
  expect(stored.app_config.model.defaultModelProvider).not.toBe('kelvra-coding');
});

test('the password is gone after each try, and the account after the sign-out', async () => {
  await open();
  await pressButton('Sign out');
  expect(store.getState().auth.codingPlanAccount).toBeNull();
  await pressButton('Sign in');
  // Both fields are empty, so the hook refuses by itself and the missing login answer is never
  // needed.
  expect(alerts()).toEqual(['Enter your email address and password']);
  await type('input[type="email"]', 'ann@a.example');
  await type('input[type="password"]', 'pw');
  answers.login = failed('invalid_credentials');
  await pressButton('Sign in');
  expect(alerts()).toEqual(['The email address or the password is wrong']);
  // The failed try did reach the service, which is what clears the field.
  expect(document.querySelector<HTMLInputElement>('input[type="password"]')!.value).toBe('');
});

test('a service that does not answer is asked again when the user wants so', async () => {
  answers.getOverview = failed('network_error');
  await open();
  expect(alerts()[0]).toContain('could not be reached');
  // The two failures lead to different pages. Without a connection nothing is known about the
  // account and "Try again" stays, while a lost session counts as signed out and brings the form.
  answers.getOverview = failed('not_authenticated');
  await pressButton('Try again');
  expect(alerts()[0]).toContain('Sign in again');
  expect(findButton('Sign in')).toBeDefined();
});

test('whoever is no longer signed in when choosing a key can sign in again', async () => {
  // The session ends between loading and choosing, so the plans are shown first and the form
  // replaces them.
  answers.configure = failed('not_authenticated');
  await open();
  await pressButton('Use the key Team');
  expect(alerts()).toEqual([expect.stringContaining('Sign in again')]);
  expect(document.querySelector('input[type="password"]')).not.toBeNull();
});

test('nothing of the plan is shown without an account service', async () => {
  // Undoes what was set up before the test, and must come before the dialog is opened. The dialog
  // then starts on the models, since the plan's own tab does not exist.
  store.dispatch(setAccountService(null));
  await open('model');
  expect(findButton('Coding plan')).toBeUndefined();
  expect(document.querySelector('[data-provider="kelvra-coding"]')).toBeNull();
});

// The ids are id-0, id-1 and so on, so only a name can match. "Vorlo 5.2" is found in second place
// despite its capital and space; without a match the first model is taken, and an empty list gives
// undefined.
test.each([
  [['vorlo-5.1', 'Vorlo 5.2'], 'Vorlo 5.2'],
  [['a', 'b'], 'a'],
  [[], undefined],
])('of the models %j, %s is the first choice', (names, expected) => {
  const models = names.map((name, position) => ({ id: `id-${position}`, name }));
  expect(resolveCodingPlanDefaultModel(models)?.name).toBe(expected);
});

test('numbers and dates are written as far as they are known', () => {
  expect(describeUsage({ used: 1200, limit: 5000, usedPercent: 24 })).toBe('1,200 / 5,000');
  // Without a limit the count of 1200 is dropped and the percentage is used, rounded from 33.6 to
  // 34.
  expect(describeUsage({ used: 1200, usedPercent: 33.6 })).toBe('34%');
  expect(describeUsage({})).toBe('--');
  expect(describeQuota({ granted: 5000 })).toBe('5,000');
  // A number written as text counts as unknown.
  expect(formatCount('7')).toBe('--');
  expect(formatMoment(null)).toBe('further notice');
  expect(formatMoment('soon')).toBe('soon');
  // The moment has no time zone and is read as local time, so the result does not depend on where
  // the test runs.
  expect(formatMoment('2027-01-02T03:04:00')).toBe('Jan 2, 2027, 3:04 AM');
});
