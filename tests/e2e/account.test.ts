import { listGatewayPids } from '@support/gatewayProcesses';
import { focusedName } from '@support/keyboard';
import { type Services, startServices } from '@support/services';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let services: Services;
let workbench: Workbench;

beforeAll(async () => {
  services = await startServices();
  workbench = await startWorkbench({ env: services.env });
});
afterAll(async () => {
  await workbench?.stop();
  await services?.stop();
});

const seeText = (text: string) => workbench.page.locator(`::-p-text(${text})`).setTimeout(15_000).wait();

async function pressFocused(name: string): Promise<void> {
  await until(async () => (await focusedName(workbench.page)) === name, `the focus on "${name}"`);
  await workbench.page.keyboard.press('Enter');
}

const gateways = () => listGatewayPids(`${workbench.userData}/openclaw/state`);

async function run(prompt: string, modelOverride: string): Promise<string | undefined> {
  const id = await workbench.page.evaluate(
    async request => {
      const answer = await window.desktopBridge.cowork.startSession(request);
      if (!answer.success) throw new Error(answer.error);
      return answer.session.id;
    },
    { prompt, modelOverride },
  );
  const session = await until(async () => {
    const answer = await workbench.page.evaluate(id => window.desktopBridge.cowork.getSession(id), id);
    return answer.success && answer.session?.status !== 'running' && answer.session;
  }, 'the end of the task');
  return session.messages.at(-1)?.content;
}

test('signs in through the browser, and stays signed in after a restart', async () => {
  await pressFocused('Accept');
  await pressFocused('Sign in');
  const login = await services.browser.visit(await services.nextOpenedAddress());
  await login.click('button');
  await seeText('My account');

  await workbench.restart();
  await seeText('My account');
  expect(services.requests.filter(({ path }) => path === '/api/auth/exchange')).toHaveLength(1);
});

test('answers with a model of the account, through one gateway from sign-out to the next sign-in', async () => {
  const [gateway] = await until(() => gateways().length && gateways(), 'the gateway');
  const models = await workbench.page.evaluate(() => window.desktopBridge.auth.getModels());
  expect(models).toMatchObject({ success: true, models: [{ modelId: 'vorlo-fast' }, { modelId: 'vorlo-deep' }] });
  services.model.play('Hello from the account.');
  expect(await run('Hi', 'crubelai-server/vorlo-fast')).toBe('Hello from the account.');

  await workbench.page.evaluate(() => window.desktopBridge.auth.logout());
  await expect(run('Hi', 'crubelai-server/vorlo-fast')).rejects.toThrow(/Sign in again/);
  await workbench.page.evaluate(async code => {
    await window.desktopBridge.auth.exchange(code);
    await window.desktopBridge.auth.getModels();
  }, services.account.createCode());
  services.model.play('Back again.');
  expect(await run('Hi', 'crubelai-server/vorlo-deep')).toBe('Back again.');
  expect(gateways()).toEqual([gateway]);
});
