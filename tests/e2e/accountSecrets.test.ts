import fs from 'node:fs';
import path from 'node:path';
import { startKeyStore } from '@support/keyStore';
import { startServices } from '@support/services';
import { needPrograms } from '@support/system';
import { until } from '@support/until';
import { startWorkbench } from '@support/workbench';
import { expect, onTestFinished, test } from 'vitest';

/** Files below the folder that contain one of the texts, each with the text. */
function findTexts(folder: string, texts: string[]): string[] {
  return fs.readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap(entry => {
    const file = path.join(entry.parentPath, entry.name);
    if (!entry.isFile()) return [];
    const bytes = fs.readFileSync(file);
    return texts.filter(text => bytes.includes(text)).map(text => `${path.relative(folder, file)}: ${text}`);
  });
}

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
  await until(
    () => workbench.page.evaluate(() => window.desktopBridge.auth.getUser().then(({ success }) => success)),
    'the sign-in',
  );
  services.account.expireTokens();
  services.model.play({ tool: 'exec', input: { command: 'env; cat /proc/$PPID/environ' } }, 'That is all.');
  const id = await workbench.page.evaluate(async () => {
    const answer = await window.desktopBridge.cowork.startSession({
      prompt: 'Show the environment',
      modelOverride: 'crubelai-server/vorlo-fast',
    });
    return answer.success ? answer.session.id : answer.error;
  });
  const messages = await until(async () => {
    const answer = await workbench.page.evaluate(id => window.desktopBridge.cowork.getSession(id), id);
    return answer.success && answer.session?.status === 'completed' && answer.session.messages;
  }, 'the end of the task');
  expect(JSON.stringify(messages)).toContain('PATH=');

  const { secrets } = services.account;
  expect(secrets.length).toBeGreaterThan(3);
  expect(findTexts(userData, secrets)).toEqual([]);
  expect(secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);
});
