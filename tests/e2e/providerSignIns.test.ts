import { readdirSync, readFileSync } from 'node:fs';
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
  await workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  await workbench.page.reload();
});
afterAll(async () => {
  await workbench?.stop();
  await services?.stop();
});

const press = (name: string) => workbench.page.locator(`::-p-aria(${name}[role="button"])`).click();
const sees = (text: string) =>
  workbench.page.waitForFunction(wanted => document.body.textContent.includes(wanted), {}, text);

async function openProvider(name: string, wayToSettings = 'Settings') {
  await press(wayToSettings);
  await workbench.page.locator('::-p-aria(Models[role="tab"])').click();
  await press(name);
}

async function save() {
  await press('Save');
  await until(() => workbench.page.evaluate(() => !document.querySelector('[role="dialog"]')), 'the end of the save');
}

/** Starts a task and returns what was said in it. */
async function runTask(prompt: string): Promise<string[]> {
  const started = await workbench.page.evaluate(request => window.desktopBridge.cowork.startSession(request), {
    prompt,
    cwd: workbench.userData,
  });
  if (!started.success) throw new Error(started.error);
  const session = await until(async () => {
    const answer = await workbench.page.evaluate(id => window.desktopBridge.cowork.getSession(id), started.session.id);
    return answer.success && answer.session?.status !== 'running' && answer.session;
  }, 'the end of the task');
  return session.messages.map(({ content }) => content);
}

/** The files below the user's data that contain one of the texts. */
function findFilesWith(secrets: string[]): string[] {
  const files = readdirSync(workbench.userData, { recursive: true, withFileTypes: true }).filter(entry =>
    entry.isFile(),
  );
  return files
    .map(file => path.join(file.parentPath, file.name))
    .filter(file => {
      const content = readFileSync(file);
      return secrets.some(secret => content.includes(secret));
    });
}

test('works with a GitHub Copilot subscription until the user signs out', async () => {
  services.answer('POST /login/oauth/access_token', () => ({ error: 'slow_down' }));
  await openProvider('GitHub Copilot', 'Set up a model');
  await press('Sign in with GitHub');
  const github = await services.browser.visit(await services.nextOpenedAddress());
  const code = await workbench.page.waitForSelector('::-p-xpath(//span[contains(@class, "font-mono")])');
  await github.type('input', await code!.evaluate(element => element.textContent!));
  await github.click('button');
  await sees('Signed in to GitHub as octocat');
  await save();

  services.model.play({ tool: 'read', input: { path: 'missing' } }, 'Done.');
  services.answer('POST /chat/completions', () => {});
  services.answer('POST /chat/completions', () => services.github.expireTokens());
  const before = services.requests.length;
  expect((await runTask('Use Copilot')).at(-1)).toBe('Done.');
  const asked = services.requests.slice(before).map(({ path }) => path);
  const completions = '/chat/completions';
  expect(asked).toEqual([completions, completions, '/copilot_internal/v2/token', completions]);

  await openProvider('GitHub Copilot');
  await press('Sign out');
  await sees('Sign in with GitHub');
  await press('Cancel');
  await expect(runTask('Use Copilot')).rejects.toThrow('no model');
  expect(findFilesWith(services.github.secrets)).toEqual([]);
  expect(services.github.secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);
});

test('works with a MiniMax account or a key', async () => {
  await openProvider('MiniMax');
  await press('Sign in with MiniMax');
  const page = await services.browser.visit(await services.nextOpenedAddress());
  await page.click('button');
  await sees('Signed in to MiniMax');
  await save();
  services.model.play('Hello from MiniMax.');
  expect((await runTask('Use MiniMax')).at(-1)).toBe('Hello from MiniMax.');
  expect(services.requests.at(-1)).toMatchObject({ host: 'api.minimax.io', path: '/anthropic/v1/messages' });

  services.minimax.expireTokens();
  expect((await runTask('Use MiniMax')).at(-1)).toMatch(/Sign in again in the settings\.$/);
  expect(services.minimax.secrets.filter(secret => workbench.log().includes(secret))).toEqual([]);

  await openProvider('MiniMax');
  await press('Use an API key instead');
  await workbench.page.locator('::-p-aria(API key[role="textbox"])').fill('sk-of-the-user');
  await save();
  services.model.play('Hello from your key.');
  expect((await runTask('Use the key')).at(-1)).toBe('Hello from your key.');

  await openProvider('MiniMax');
  await press('Sign in with MiniMax instead');
  await sees('Signed in to MiniMax');
  await press('Sign out');
  await sees('No API key is needed');
  await save();
  await expect(runTask('Use MiniMax')).rejects.toThrow('no model');
});
