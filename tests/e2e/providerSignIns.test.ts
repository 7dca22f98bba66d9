/*
 * Signs in to model providers, runs tasks with the accounts and signs out again, checking on the
 * way how tokens are renewed, refused and removed. One set of services and one program serve the
 * whole file, so settings and secrets carry over and the tests depend on their order. A sign-in
 * leads from a button in the window to an address that the program opens, which `services.browser`
 * visits in place of the user. The recorded requests, the log and the files of the user data then
 * show where the secrets went.
 */
import { once } from 'node:events';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';
import { runTask as runTaskIn } from '@support/runTask';
import { type Services, startServices } from '@support/services';
import { userOf } from '@support/user';
import { findFilesWith } from '@support/userData';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

let services: Services;
let workbench: Workbench;

beforeAll(async () => {
  services = await startServices();
  workbench = await startWorkbench({ env: services.env });
  await workbench.agreeToPrivacy();
});
afterAll(async () => {
  // Either may be undefined if the setup failed, and the cleanup must still run.
  await workbench?.stop();
  await services?.stop();
});

const { see, press, fill, saveSettings } = userOf(() => workbench.page);

/**
 * Before a model is set up, another button leads to the settings, so the first test passes its
 * name.
 */
async function openProvider(name: string, wayToSettings = 'Settings') {
  await press(wayToSettings);
  await press('Models', 'tab');
  await press(name);
}

/** As the user does in their browser. */
async function allowGithub() {
  const github = await services.browser.visit(await services.nextOpenedAddress());
  // The code is read from the window, as a user would do, so a code shown wrongly makes the
  // sign-in fail.
  const code = await workbench.page.waitForSelector('::-p-xpath(//span[contains(@class, "font-mono")])');
  await github.type('input', await code!.evaluate(element => element.textContent!));
  await github.click('button');
}

const runTask = (prompt: string) => runTaskIn(workbench.page, { prompt, cwd: workbench.userData });

/** The files of the user's data that contain one of the texts. */
const findUserFilesWith = (texts: string[]) => findFilesWith(workbench.userData, texts);

test('works with a GitHub Copilot subscription until the user signs out', async () => {
  // The first request for the token is told to slow down, and the sign-in has to go on asking
  // after that.
  services.answer('POST /login/oauth/access_token', () => ({ error: 'slow_down' }));
  await openProvider('GitHub Copilot', 'Set up a model');
  await press('Sign in with GitHub');
  await allowGithub();
  await see('Signed in to GitHub as octocat');
  await saveSettings();

  services.model.play({ tool: 'read', input: { path: 'missing' } }, 'Done.');
  // The empty handler lets the first completion take its usual course, and the next handler
  // expires the tokens when the second arrives. That gives the order expected below: the
  // completion with the tool call, a refused one, a new token, and the completion once more.
  services.answer('POST /chat/completions', () => {});
  services.answer('POST /chat/completions', () => services.github.expireTokens());
  // The sign-in has already sent requests to GitHub, so the count begins after it.
  const before = services.requests.length;
  expect((await runTask('Use Copilot')).at(-1)).toBe('Done.');
  const toGithub = services.requests.slice(before).filter(({ host }) => host.includes('github'));
  const asked = toGithub.map(({ path }) => path);
  const completions = '/chat/completions';
  expect(asked).toEqual([completions, completions, '/copilot_internal/v2/token', completions]);

  await openProvider('GitHub Copilot');
  await press('Sign out');
  await see('Sign in with GitHub');
  // The sign-out holds although the settings are left without saving: the task below finds no
  // model.
  await press('Cancel');
  await expect(runTask('Use Copilot')).rejects.toThrow('no model');
  expect(findUserFilesWith(services.github.secrets)).toEqual([]);
  expect(services.github.secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);
});

test('works with a MiniMax account or a key', async () => {
  await openProvider('MiniMax');
  await press('Sign in with MiniMax');
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.click('button');
  await see('Signed in to MiniMax');
  await saveSettings();
  services.model.play('Hello from MiniMax.');
  expect((await runTask('Use MiniMax')).at(-1)).toBe('Hello from MiniMax.');
  expect(services.requests.at(-1)).toMatchObject({ host: 'api.minimax.io', path: '/anthropic/v1/messages' });

  // With expired tokens the task still ends with a message, which sends the user back to the
  // settings.
  services.minimax.expireTokens();
  expect((await runTask('Use MiniMax')).at(-1)).toMatch(/Sign in again in the settings\.$/);
  expect(services.minimax.secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);

  await openProvider('MiniMax');
  await press('Use an API key instead');
  await fill('API key', 'sk-of-the-user');
  await saveSettings();
  services.model.play('Hello from your key.');
  expect((await runTask('Use the key')).at(-1)).toBe('Hello from your key.');

  await openProvider('MiniMax');
  // Working with a key has not removed the account, so the window shows it as signed in without
  // another visit to the browser.
  await press('Sign in with MiniMax instead');
  await see('Signed in to MiniMax');
  await press('Sign out');
  await see('No API key is needed');
  await saveSettings();
  await expect(runTask('Use MiniMax')).rejects.toThrow('no model');
});

test('works with a ChatGPT account, whose token is renewed in time, until the user signs out', async () => {
  const { openai, model } = services;
  await openProvider('OpenAI');
  await press('Sign in with ChatGPT instead');
  await press('Sign in with ChatGPT');
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.click('button');
  await see('Signed in to ChatGPT as ann@example.com');

  model.play({ tool: 'exec', input: { command: 'env' } }, 'Hello.');
  expect((await runTask('Use ChatGPT')).at(-1)).toBe('Hello.');
  // The output of `env` comes back to the model as the last input item of the following request.
  // Finding PATH= proves that the output is there, so the later search for secrets in it means
  // something.
  const environment = JSON.stringify(model.requests.at(-1)!.body.input.at(-1));
  expect(environment).toContain('PATH=');
  expect(openai.grants).toEqual(['authorization_code']);

  openai.expireTokens();
  // The renewal in the next task brings a token that lives for 60 seconds. The task after it
  // renews that token ahead of its end, this time for an hour, which makes the two refresh_token
  // grants counted below.
  openai.tokenLifetimeMs = 60_000;
  model.play('Hello again.');
  expect((await runTask('Use ChatGPT again')).at(-1)).toBe('Hello again.');
  openai.tokenLifetimeMs = 3_600_000;
  model.play('Hello once more.');
  expect((await runTask('Use ChatGPT with a token that soon expires')).at(-1)).toBe('Hello once more.');
  expect(openai.grants).toEqual(['authorization_code', 'refresh_token', 'refresh_token']);

  const places = [environment, workbench.log()].join();
  expect(openai.secrets.filter(secret => places.includes(secret))).toEqual([]);
  expect(findUserFilesWith(openai.secrets)).toEqual(['codex/auth.json']);
  // The mask drops the file type from the mode; 0o600 lets the owner alone read and write the
  // tokens.
  expect(statSync(path.join(workbench.userData, 'codex/auth.json')).mode & 0o777).toBe(0o600);

  // OpenAI ends the sign-in.
  openai.expireTokens();
  // The expired token forces a renewal, and its refusal must reach the user as a message in the
  // task.
  services.answer('POST /oauth/token', reply => reply.code(400).send({ error: 'invalid_grant' }));
  const isOver = 'The sign-in with this provider is no longer valid. Sign in again in the settings.';
  expect((await runTask('Use ChatGPT after its end')).at(-1)).toBe(isOver);
  // Going to another provider and back shows the OpenAI settings afresh, now with the sign-in on
  // offer.
  await press('xAI');
  await press('OpenAI');
  await press('Sign in with ChatGPT');
  await services.browser.visit(await services.nextOpenedAddress()); // which still knows Ann
  await see('Signed in to ChatGPT as ann@example.com');

  // The user signs out while the runtime renews the token.
  openai.expireTokens();
  let renew = () => {};
  // Holds the renewal open while the user signs out: `isAsked` resolves when the token request
  // arrives, and the reply waits for `renew`. The handler sets `renew` in the same turn in which
  // it resolves `isAsked`, so the test cannot call the empty function by mistake.
  const isAsked = new Promise<void>(resolve => {
    services.answer('POST /oauth/token', async () => {
      resolve();
      await new Promise<void>(go => {
        renew = go;
      });
    });
  });
  const task = runTask('Use ChatGPT while signing out');
  await isAsked;
  await press('Sign out');
  await see('Sign in with ChatGPT instead');
  renew();
  expect((await task).at(-1)).toBe(isOver);
  // The renewal ended after the sign-out, and its tokens must not be written back to the disk.
  expect(findUserFilesWith(openai.secrets)).toEqual([]);
});

test('works with an xAI account by a code, while another program holds the port', async () => {
  const { xai, model } = services;
  const other = createServer().listen(1466, '127.0.0.1');
  // The port has to be taken before the sign-in begins, or the program could still get it.
  await once(other, 'listening');
  onTestFinished(() => void other.close());
  const storeFile = path.join(workbench.userData, 'openclaw/state/auth-profiles.json');
  // A profile of another provider is in the store beforehand. Sign-in and sign-out must leave it
  // alone, so at the end the file has to equal what is written here.
  const others = { 'other:ann': { type: 'oauth', provider: 'other', access: 'token' } };
  writeFileSync(storeFile, JSON.stringify({ version: 1, profiles: others }));

  await press('xAI');
  await press('Sign in with xAI instead');
  await press('Sign in with xAI');
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await see('Enter this code');
  // The page shows the code once more, and asks who is there.
  await page.locator('::-p-text(Continue)').click();
  await page.locator('::-p-text(Sign in as Ann)').click();
  await see('Signed in to xAI as ann@example.com');

  model.play('Hello.');
  expect((await runTask('Use xAI')).at(-1)).toBe('Hello.');
  expect(services.requests.at(-1)).toMatchObject({ host: 'api.x.ai', path: '/v1/responses' });
  expect(findUserFilesWith(xai.secrets)).toEqual(['openclaw/state/auth-profiles.json']);

  await press('Sign out');
  await see('No API key is needed');
  expect(JSON.parse(readFileSync(storeFile, 'utf8'))).toEqual({ version: 1, profiles: others });
  expect(findUserFilesWith(xai.secrets)).toEqual([]);
  expect(xai.secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);
});

/**
 * Takes the provider first and returns the step for a name, so that a row of the table below can
 * hold it. The account is chosen before the visit, as the page must offer that name.
 */
const enterAs = (provider: 'openai' | 'xai') => async (name: string) => {
  services[provider].signInAs(name);
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.locator(`::-p-text(Sign in as ${name})`).click();
};

// A row holds the provider in the settings, the account on the buttons, the key in `services`, and
// what the user does outside the window. `as const` keeps the keys as literal types, so they can
// index `services`.
test.each([
  ['OpenAI', 'ChatGPT', 'openai', enterAs('openai')],
  ['xAI', 'xAI', 'xai', enterAs('xai')],
  [
    'GitHub Copilot',
    'GitHub',
    'github',
    async (name: string) => {
      services.github.user = name;
      await allowGithub();
    },
  ],
] as const)(
  'after a sign-out, somebody else can work with their %s account',
  async (provider, account, service, enter) => {
    const { secrets } = services[service];
    await press(provider);
    for (const name of ['Ann', 'Bob']) {
      // Marks where the secrets of earlier users end. If 4 exist before a sign-in, the token of
      // the new user must be found at index 4 or later. This needs `secrets` to be the same array
      // that the service adds to.
      const ofOthers = secrets.length;
      // GitHub Copilot has no API key to switch away from, so it lacks this button.
      if (service !== 'github') await press(`Sign in with ${account} instead`);
      await press(`Sign in with ${account}`);
      await enter(name);
      await see(`Signed in to ${account} as ${service === 'github' ? name : `${name.toLowerCase()}@example.com`}`);
      await saveSettings();
      services.model.play(`Hello ${name}.`);
      expect((await runTask(`Greet ${name}`)).at(-1)).toBe(`Hello ${name}.`);
      const token = String(services.requests.at(-1)!.headers.authorization).replace('Bearer ', '');
      // A token that matches no secret gives -1 and fails as well, even when `ofOthers` is 0.
      expect(secrets.findIndex(secret => token.startsWith(secret))).toBeGreaterThanOrEqual(ofOthers);
      // After a change of user, nothing of the earlier ones may be left on the disk.
      expect(findUserFilesWith(secrets.slice(0, ofOthers))).toEqual([]);

      await openProvider(provider);
      await press('Sign out');
      await see(`Sign in with ${account}`);
      expect(findUserFilesWith(secrets)).toEqual([]);
    }
  },
);
