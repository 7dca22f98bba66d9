/*
 * Takes one user through a sign-in and one agent task, then searches the user data folder and the
 * log for the account's secrets. The key store and the services start first, because the workbench
 * is started with the environment of both. The tokens are expired between the sign-in and the
 * task, so the task begins with tokens that no longer hold.
 */
import { startKeyStore } from '@support/keyStore';
import { runTask } from '@support/runTask';
import { startServices } from '@support/services';
import { needPrograms } from '@support/system';
import { until } from '@support/until';
import { findFilesWith } from '@support/userData';
import { startWorkbench } from '@support/workbench';
import { expect, onTestFinished, test } from 'vitest';

test('no token or code lies open on the disk, in the log or in what the agent’s commands see', async context => {
  needPrograms(context, 'dbus-daemon', 'gnome-keyring-daemon');
  const keyStore = await startKeyStore();
  onTestFinished(() => keyStore.close());
  const services = await startServices();
  onTestFinished(() => services.stop());
  const { VORLO_CODE_USER_DATA_DIR: userData } = services.env;

  const workbench = await startWorkbench({ env: { ...services.env, ...keyStore.env } });
  onTestFinished(async () => void (await workbench.stop()));
  const login = () => workbench.page.evaluate(() => window.desktopBridge.auth.login(''));
  await login();
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.click('button');
  // The login call only leads to an address to visit; the sign-in is complete after the click in
  // the browser, so the state is polled.
  await until(
    () => workbench.page.evaluate(() => window.desktopBridge.auth.getUser().then(({ success }) => success)),
    'the sign-in',
  );
  services.account.expireTokens();
  services.model.play({ tool: 'exec', input: { command: 'env; cat /proc/$PPID/environ' } }, 'That is all.');
  const said = await runTask(workbench.page, {
    prompt: 'Show the environment',
    modelOverride: 'crubelai-server/vorlo-fast',
  });
  // Proves that the command really ran and printed its environment.
  expect(said.join()).toContain('PATH=');

  const { secrets } = services.account;
  // With an empty list of secrets, both searches below would pass without having looked for
  // anything.
  expect(secrets.length).toBeGreaterThan(3);
  expect(findFilesWith(userData, secrets)).toEqual([]);
  expect(secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);
});
