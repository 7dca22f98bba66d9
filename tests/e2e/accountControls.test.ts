/*
 * Follows someone with a model of their own through what an account adds: its models, a second
 * account, campaigns and free credits. The tests share one workbench and build on each other. The
 * second counts the sign-in of the first among its three, and the last adds its 500 credits to the
 * 70 that the second leaves.
 */
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench;

const OWN = { id: 'own', name: 'My own model' };

/** Someone who works with a model of their own, and has no account yet. */
beforeAll(async () => {
  services = await startServices();
  workbench = await startWorkbench({ env: services.env });
  const provider = { enabled: true, apiKey: 'sk-own', baseUrl: services.model.url, apiFormat: 'openai', models: [OWN] };
  await workbench.page.evaluate(
    async providers => {
      const { store } = window.desktopBridge;
      const config = (await store.get('app_config')) as object;
      // Only the providers are replaced; the rest of the stored configuration is kept.
      await store.set('app_config', { ...config, providers });
      await store.set('privacy_agreed', true);
    },
    { custom_0: provider },
  );
  // The values were written straight to the store, so the window is started again to begin with
  // them.
  await workbench.restart();
});
afterAll(async () => {
  await workbench?.stop();
  await services?.stop();
});

const { find, see, press, send, pressFocused } = userOf(() => workbench.page);

async function signIn(): Promise<void> {
  // Waits for the address that a sign-in opens, so the caller must have begun one.
  const login = await services.browser.visit(await services.nextOpenedAddress());
  await login.click('button');
}

/** Returns the model that has answered. */
async function run(prompt: string): Promise<string> {
  // The prompt is part of the answer, so `see` cannot mistake the answer of another run for this
  // one. Each prompt has to be different for that.
  const answer = `Answer to ${prompt}`;
  services.model.play(answer);
  await press('New task');
  await send(prompt);
  await see(answer);
  return services.model.requests.at(-1)!.model;
}

test('a model of the account leads to the sign-in, and gives way to an own one after the sign-out', async () => {
  expect(await run('one')).toBe('own');
  await press('New task');
  await press('Choose a model: My own model');
  await press('Built-in', 'radio');
  await workbench.page.locator('::-p-text(Vorlo Deep)').click();
  await see('Sign in to use this model');
  await pressFocused('Sign in');
  await signIn();
  await see('My account');

  // Signing in has not changed the model: the label still names the own one, and the other has to
  // be chosen again.
  await press('Choose a model: My own model');
  await press('Built-in', 'radio');
  await workbench.page.locator('::-p-text(Vorlo Deep)').click();
  // The new label shows that the choice has taken effect; only then may the next run begin.
  await find('Choose a model: Vorlo Deep').wait();
  expect(await run('two')).toBe('vorlo-deep');

  await press('My account');
  await press('Sign out', 'menuitem');
  await see('Sign in');
  expect(await run('three')).toBe('own');
});

test('an account that signs in over another brings its own credits and models', async () => {
  await press('Sign in');
  await signIn();
  await see('My account');
  services.account.user = { userId: 'user-2', nickname: 'Ben' };
  // 90 - 20 leaves the 70 that is looked for in the account's menu.
  services.account.credits = { total: 90, used: 20 };
  // Keeps just the first model, so Vorlo Deep has to disappear from the list.
  services.account.models = services.account.models.slice(0, 1);
  // Begins a sign-in while the first account is still signed in.
  await workbench.page.evaluate(() => window.desktopBridge.auth.login(''));
  await signIn();
  // One exchange came from the test before, two from this one.
  await until(() => services.requests.filter(({ path }) => path === '/api/auth/exchange').length === 3, 'the sign-in');
  await press('My account');
  await see('70');
  await workbench.page.keyboard.press('Escape');
  await press('New task');
  await press('Choose a model: My own model');
  await press('Built-in', 'radio');
  await see('Vorlo Fast');
  await workbench.page.waitForFunction(() => !document.body.textContent.includes('Vorlo Deep'));
});

test('a campaign comes before the banners, and one without a picture is passed over', async () => {
  const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';
  services.account.resets = [{ campaignCode: 'spring', expiresAt: '2030-01-01T00:00:00Z' }];
  services.account.banners = [
    { imageUrl: `${services.env.VUDIZIZAD_SERVER_API_URL}/login`, activityDescription: 'No picture' },
    { imageUrl: picture, activityDescription: 'Invite a friend' },
  ];
  await workbench.restart();
  await see('Your credits can be reset');
  // The campaign has to be closed before the banner can be pressed.
  await press('Close');
  await press('Invite a friend');
  expect(new URL(await services.nextOpenedAddress()).searchParams.get('tab')).toBe('invitation');
});

test('free credits are offered until they are claimed', async () => {
  const reward = { campaignCode: 'spring', credits: 500, claimDeadline: '2030-01-01T00:00:00Z' };
  services.account.reward = reward;
  await workbench.restart();
  await see('500 free credits for you');
  // The window still offers `spring` while the server now has `another`, so the claim comes too
  // late.
  services.account.reward = { ...reward, campaignCode: 'another' };
  await pressFocused('Claim 500 credits');
  await see('This reward has ended');

  // The failed claim has used nothing up: with the reward back, it is offered again after a
  // restart.
  services.account.reward = reward;
  await workbench.restart();
  await see('500 free credits for you');
  await pressFocused('Claim 500 credits');
  await see('500 credits are yours');
  await press('My account');
  // The 70 credits left from the second account and the 500 just claimed.
  await see('570');
});
