/*
 * Signs in to a coding plan, chooses one of its keys and runs tasks with it, then looks for that
 * key wherever it should not be. Each test calls start first, which sets the services and the
 * workbench that the helpers use. The services record the requests they receive, so the key in use
 * is read from the last model request and not from the window. The second test goes the same way
 * without a key store and expects a refusal.
 */
import { tabTo } from '@support/keyboard';
import { startKeyStore } from '@support/keyStore';
import { runTask as runTaskIn } from '@support/runTask';
import { type Services, startServices } from '@support/services';
import { needPrograms } from '@support/system';
import { userOf } from '@support/user';
import { findFilesWith } from '@support/userData';
import { startWorkbench, type Workbench } from '@support/workbench';
import { expect, onTestFinished, test } from 'vitest';

let services: Services;
let workbench: Workbench;

async function start(env: Record<string, string> = {}) {
  services = await startServices();
  onTestFinished(() => services.stop());
  // The services come first because their environment is part of the workbench's. Entries passed
  // by the caller win over those of the services.
  workbench = await startWorkbench({ env: { ...services.env, ...env } });
  onTestFinished(async () => void (await workbench.stop()));
  await workbench.agreeToPrivacy();
}

const { find, see, press, go, pressFocused, key } = userOf(() => workbench.page);

async function signIn() {
  const { page } = workbench;
  await press('Set up a model');
  await press('Coding plan', 'tab');
  await see('Sign in to your coding plan');
  await tabTo(page, 'Email');
  await page.keyboard.type(services.codingPlan.email);
  await tabTo(page, 'Password');
  await page.keyboard.type('wrong');
  await key('Enter');
  await see('The email address or the password is wrong');
  // Typed without going back to the field. This works only if the refusal leaves the focus there
  // and the new text takes the place of "wrong".
  await page.keyboard.type(services.codingPlan.password);
  await key('Enter');
  await see('Signed in as Ann');
}

const useKey = (name: string) => go(`Use the key ${name}`);

const runTask = (prompt: string) => runTaskIn(workbench.page, { prompt });

/**
 * Other requests may have come in between, so only those to the chat path count. If there was
 * none, reading the headers throws.
 */
const lastKey = () => services.requests.findLast(({ path }) => path === '/v1/chat/completions')!.headers.authorization;

test('works with a key of the coding plan, which nobody but the plan gets to see', async context => {
  needPrograms(context, 'dbus-daemon', 'gnome-keyring-daemon');
  const keyStore = await startKeyStore();
  onTestFinished(() => keyStore.close());
  await start(keyStore.env);
  const { page } = workbench;
  const { codingPlan, model } = services;
  await signIn();
  await useKey('Team');
  await see('The models of your plan are ready to use (Pro)');
  await press('Models', 'tab');
  // The connection test asks the model for an answer too, so one has to be ready before the button
  // is pressed.
  model.play('Hi.');
  await press('Test connection');
  await see('Kelvra Coding is switched on and ready to use.');
  await pressFocused('Close');
  await press('Cancel');
  await find('Ann').wait();

  // The agent prints its environment, and that output is among the places searched for secrets at
  // the end.
  model.play({ tool: 'exec', input: { command: 'env' } }, 'Hello from your plan.');
  const said = await runTask('Use the plan');
  expect(said.at(-1)).toBe('Hello from your plan.');
  expect(lastKey()).toBe(`Bearer ${codingPlan.keys.team}`);
  expect(model.requests.at(-1)!.body.model).toBe('vorlo-5.2');

  // Collects what scripts in the page can obtain. This function runs in the page and cannot reach
  // the variables of the test, so everything it needs is defined inside.
  const seenByPage = await page.evaluate(async () => {
    const { codingPlan, store, api } = window.desktopBridge;
    const credentialRef = 'coding-plan-account-key';
    // Names the key by a reference instead of its value. Three addresses are tried with it: the
    // list of models, which is allowed, another host, and another path on the plan's own host. The
    // two refusals expected below belong to the last two.
    const ask = (url: string) => api.fetch({ url, method: 'GET', headers: {}, credentialRef });
    return JSON.stringify([
      await codingPlan.getOverview(),
      await codingPlan.configure(7),
      await store.get('app_config'),
      await ask('https://coding.kelvra.invalid/v1/models'),
      await ask('https://api.openai.com/v1/models'),
      await ask('https://coding.kelvra.invalid/api/auth/session'),
    ]);
  });
  expect(seenByPage).toContain('"display_name":"Vorlo 5.1"');
  expect(seenByPage).toContain('Managed provider credential target is not allowed.');
  expect(seenByPage).toContain('Managed provider credential path is not allowed.');
  // The request to the other host must be stopped before it is sent, not merely answered with an
  // error.
  expect(services.requests.filter(({ host }) => host === 'api.openai.com')).toEqual([]);

  await workbench.restart();
  model.play('Hello again.');
  // The key was not entered again, so it must have outlasted the restart.
  expect((await runTask('Use the plan again')).at(-1)).toBe('Hello again.');

  // Still signed in, and another key takes effect at once.
  await press('Settings');
  await press('Coding plan', 'tab');
  await see('In use');
  await useKey('Spare');
  await see('ready to use');
  await press('Save');
  model.play('Hello from another key.');
  expect((await runTask('Use the other key')).at(-1)).toBe('Hello from another key.');
  expect(lastKey()).toBe(`Bearer ${codingPlan.keys.spare}`);

  codingPlan.revokeKeys();
  const refused = (await runTask('Use a revoked key')).at(-1);
  expect(refused).toBe('The API key is invalid or has expired. Check the key of this provider in the settings.');

  const places = [seenByPage, said.join(), workbench.log()].join();
  // The filter keeps the secrets that were found, so an empty list means that none occurs in the
  // page's answers, the agent's output or the log.
  expect(codingPlan.secrets.filter(secret => places.includes(secret))).toEqual([]);
  expect(findFilesWith(workbench.userData, codingPlan.secrets)).toEqual([]);
});

test('says why it cannot keep the key without a key store', async () => {
  await start();
  await signIn();
  await useKey('Team');
  await see("The key may only be kept in your system's key store");
  // The key that could not be kept must not leave a half-configured model behind: a task is still
  // turned down for want of one.
  await expect(runTask('Use the plan')).rejects.toThrow('no model');
});
