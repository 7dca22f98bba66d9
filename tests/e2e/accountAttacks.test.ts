/*
 * Checks that the account is reached neither by a sign-in that the user did not begin nor by model
 * requests with a wrong key. Both tests also look at what arrived at the services, since an error
 * for the caller alone would not prove that nothing was passed on.
 */
import fs from 'node:fs';
import path from 'node:path';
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

const countExchanges = () => services.requests.filter(({ path }) => path === '/api/auth/exchange').length;

test('a web page cannot sign the user in to somebody else’s account', async () => {
  // The code is a real one, but no sign-in has been begun, so the link is ignored.
  await workbench.startAgain(`vudizizad://auth/callback?code=${services.account.createCode()}`);
  await until(() => workbench.log().includes('[Auth] ignored a sign-in link'), 'the link');

  // Whatever address the page hands over, the server's own login page is the one opened.
  await workbench.page.evaluate(() => window.desktopBridge.auth.login('file:///bin/sh'));
  const address = new URL(await services.nextOpenedAddress());
  expect(address.origin + address.pathname).toBe(`${services.env.VUDIZIZAD_SERVER_API_URL}/login`);
  const callback = new URL(address.searchParams.get('redirect_uri')!);
  callback.searchParams.set('code', services.account.createCode());
  // Address and code are right here; the state alone makes the callback fail.
  callback.searchParams.set('state', 'guessed');
  expect((await fetch(callback)).status).toBe(400);
  expect(countExchanges()).toBe(0);

  // The refused callback has not ended the sign-in that was begun.
  await workbench.startAgain(`vudizizad://auth/callback?code=${services.account.createCode()}`);
  await until(countExchanges, 'the sign-in that the user has begun');
});

test('another program on the computer cannot use the models of the account', async () => {
  const file = path.join(workbench.userData, 'openclaw/state/openclaw.json');
  const address = await until(() => {
    const { models } = JSON.parse(fs.readFileSync(file, 'utf8'));
    return models?.providers?.['crubelai-server']?.baseUrl;
  }, 'the address for the account’s models');
  const body = JSON.stringify({ model: 'vorlo-fast', messages: [] });
  // The last key stands in plain quotes, so `${…}` is not filled in: the text of the placeholder
  // must not work as a key.
  for (const key of ['', 'Bearer ', 'Bearer guessed', 'Bearer ${CRUBEL_PROXY_TOKEN}']) {
    const answer = await fetch(`${address}/chat/completions`, {
      method: 'POST',
      headers: { authorization: key },
      body,
    });
    expect(answer.status).toBe(401);
  }
  expect(services.model.requests).toEqual([]);
});
