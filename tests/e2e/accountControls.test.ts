import { hasFocus } from '@support/keyboard';
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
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
      await store.set('app_config', { ...config, providers });
      await store.set('privacy_agreed', true);
    },
    { custom_0: provider },
  );
  await workbench.restart();
});
afterAll(async () => {
  await workbench?.stop();
  await services?.stop();
});

const find = (selector: string) => workbench.page.locator(selector).setTimeout(15_000);
const seeText = (text: string) => find(`::-p-text(${text})`).wait();
const press = (role: string, name: string) => find(`::-p-aria([name="${name}"][role="${role}"])`).click();

async function pressFocused(name: string): Promise<void> {
  await hasFocus(workbench.page, name);
  await workbench.page.keyboard.press('Enter');
}

async function signIn(): Promise<void> {
  const login = await services.browser.visit(await services.nextOpenedAddress());
  await login.click('button');
}

/** Returns the model that has answered. */
async function run(prompt: string): Promise<string> {
  const answer = `Answer to ${prompt}`;
  services.model.play(answer);
  await press('button', 'New task');
  await find('textarea').fill(prompt);
  await workbench.page.keyboard.press('Enter');
  await seeText(answer);
  return services.model.requests.at(-1)!.model;
}

test('a model of the account leads to the sign-in, and gives way to an own one after the sign-out', async () => {
  expect(await run('one')).toBe('own');
  await press('button', 'New task');
  await press('button', 'Choose a model: My own model');
  await press('radio', 'Built-in');
  await find('::-p-text(Vorlo Deep)').click();
  await seeText('Sign in to use this model');
  await pressFocused('Sign in');
  await signIn();
  await seeText('My account');

  await press('button', 'Choose a model: My own model');
  await press('radio', 'Built-in');
  await find('::-p-text(Vorlo Deep)').click();
  await find('::-p-aria([name="Choose a model: Vorlo Deep"][role="button"])').wait();
  expect(await run('two')).toBe('vorlo-deep');

  await press('button', 'My account');
  await press('menuitem', 'Sign out');
  await seeText('Sign in');
  expect(await run('three')).toBe('own');
});

test('an account that signs in over another brings its own credits and models', async () => {
  await press('button', 'Sign in');
  await signIn();
  await seeText('My account');
  services.account.user = { userId: 'user-2', nickname: 'Ben' };
  services.account.credits = { total: 90, used: 20 };
  services.account.models = services.account.models.slice(0, 1);
  await workbench.page.evaluate(() => window.desktopBridge.auth.login(''));
  await signIn();
  await until(() => services.requests.filter(({ path }) => path === '/api/auth/exchange').length === 3, 'the sign-in');
  await press('button', 'My account');
  await seeText('70');
  await workbench.page.keyboard.press('Escape');
  await press('button', 'New task');
  await press('button', 'Choose a model: My own model');
  await press('radio', 'Built-in');
  await seeText('Vorlo Fast');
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
  await seeText('Your credits can be reset');
  await press('button', 'Close');
  await press('button', 'Invite a friend');
  expect(new URL(await services.nextOpenedAddress()).searchParams.get('tab')).toBe('invitation');
});

test('free credits are offered until they are claimed', async () => {
  const reward = { campaignCode: 'spring', credits: 500, claimDeadline: '2030-01-01T00:00:00Z' };
  services.account.reward = reward;
  await workbench.restart();
  await seeText('500 free credits for you');
  services.account.reward = { ...reward, campaignCode: 'another' };
  await pressFocused('Claim 500 credits');
  await seeText('This reward has ended');

  services.account.reward = reward;
  await workbench.restart();
  await seeText('500 free credits for you');
  await pressFocused('Claim 500 credits');
  await seeText('500 credits are yours');
  await press('button', 'My account');
  await seeText('570');
});
