/*
 * Takes one account through sign-in, the renewal of its token and sign-out in a running workbench.
 * The tests share that workbench and depend on their order: the second and third use the account
 * that the first signs in. Each compares the gateway's process before and after, because none of
 * these changes may replace it.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { commandUntilDone } from '@support/commandUntilDone';
import { listGatewayPids } from '@support/gatewayProcesses';
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench;

beforeAll(async () => {
  services = await startServices();
  workbench = await startWorkbench({ env: services.env });
});
afterAll(async () => {
  // If the start failed halfway, the later variable is still empty, and what did start must be
  // stopped all the same.
  await workbench?.stop();
  await services?.stop();
});

/**
 * The page is passed as a function because `workbench` has no value until `beforeAll` has run.
 */
const { see, key, pressFocused, isComposing } = userOf(() => workbench.page);

/** The gateway's process. There is one at a time. */
const gateway = () => until(() => listGatewayPids(`${workbench.userData}/openclaw/state`)[0], 'the gateway');
/**
 * Counts from the start of the services, not of a test, so the 1 and 2 expected below also prove
 * that the first test renewed nothing.
 */
const countRefreshes = () => services.requests.filter(({ path }) => path === '/api/auth/refresh').length;

async function prompt(text: string): Promise<void> {
  await isComposing();
  await workbench.page.keyboard.type(text);
  await key('Enter');
}

test('signs in through the browser and answers with a model of the account, which all outlives a restart', async () => {
  const first = await gateway();
  await pressFocused('Accept');
  await pressFocused('Sign in');
  const login = await services.browser.visit(await services.nextOpenedAddress());
  await login.click('button');
  await see('My account');
  services.model.play('Hello from your account.');
  await prompt('Hello there');
  await see('Hello from your account.');
  expect(services.model.requests.at(-1)).toMatchObject({ path: '/api/proxy/v1/chat/completions', model: 'vorlo-fast' });
  expect(await gateway()).toBe(first);

  await workbench.restart();
  await see('My account');
  // Still the one exchange from before the restart: the account came back without a new sign-in.
  expect(services.requests.filter(({ path }) => path === '/api/auth/exchange')).toHaveLength(1);
});

test('renews a token that expires during a turn once for all who need it', async () => {
  const first = await gateway();
  // The renewal takes 300 ms, so that the other requests arrive while it is under way and have to
  // share it.
  services.answer('POST /api/auth/refresh', () => sleep(300));
  services.model.play(() => {
    // The token expires as the model gives its first answer. That answer calls a tool, so the turn
    // must ask again with a token that is no longer valid.
    services.account.expireTokens();
    return { tool: 'read', input: { path: 'list.txt' } };
  }, 'Still here.');
  // Requests of earlier tests are in the list too, so the first one of this turn is number `asked
  // + 1`.
  const asked = services.model.requests.length;
  await prompt('Are you there?');
  await services.model.requested(asked + 1);
  const answers = await workbench.page.evaluate(() => {
    const { auth } = window.desktopBridge;
    return Promise.all([auth.getQuota(), auth.getProfileSummary(), auth.getModels()]);
  });
  await see('Still here.');
  expect(answers.map(({ success }) => success)).toEqual([true, true, true]);
  // The turn and the three calls from the window have caused a single renewal between them.
  expect([countRefreshes(), await gateway()]).toEqual([1, first]);

  // The program's own questions to the model take another way.
  services.account.expireTokens();
  services.model.play('Ready.');
  const check = await workbench.page.evaluate(() => window.desktopBridge.cowork.checkApiConfig({ probeModel: true }));
  expect(check).toMatchObject({ hasConfig: true });
  expect(countRefreshes()).toBe(2);
});

test('the gateway goes on when the user signs out, and the models of the account say why they cannot run', async () => {
  const first = await gateway();
  const asked = services.model.requests.length;
  // The command runs until `done()` is called, which places the sign-out in the middle of a turn.
  const { command, done } = commandUntilDone(workbench.userData);
  services.model.play({ tool: 'exec', input: { command } });
  await prompt('Wait a moment');
  await services.model.requested(asked + 1);
  await workbench.page.evaluate(() => window.desktopBridge.auth.logout());
  done();
  // After the command the turn goes back to the model, now without an account.
  await see('Your sign-in has expired');
  const answer = await workbench.page.evaluate(() =>
    window.desktopBridge.cowork.startSession({ prompt: 'Hi', modelOverride: 'crubelai-server/vorlo-fast' }),
  );
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('Sign in again') });
  expect(await gateway()).toBe(first);
});
