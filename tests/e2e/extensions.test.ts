/*
 * Adds tool servers, a plug-in and a kit to the program and checks that the agent can use them and
 * that they can be switched off or removed. One room serves the tests in turn, with a local kit
 * store whose address it gets when it opens. The usual path is to install through the page or the
 * bridge, let the scripted model answer, and read the outcome from the session and from the last
 * request. The test of deletion needs the two servers that the first test leaves behind.
 */
import fs from 'node:fs';
import path from 'node:path';
import { startKitStore } from '@support/kitStore';
import { startNpmRegistry } from '@support/npmRegistry';
import { weatherPlugin } from '@support/pluginPackage';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

const SERVER = path.resolve('tests/support/mcpServer.mjs');

let room: TaskRoom;
let kitStore: Awaited<ReturnType<typeof startKitStore>>;

beforeAll(async () => {
  kitStore = await startKitStore();
  room = await TaskRoom.open({ env: { VUDIZIZAD_KIT_STORE_URL: kitStore.url } });
  await room.workbench.agreeToPrivacy();
});
afterAll(async () => {
  await room.close();
  kitStore.stop();
});

const { find, see, press, key, isFocused, go } = userOf(() => room.workbench.page);

test('the agent uses the tools of a pasted server, and another one says why it has none', async () => {
  const { page } = room.workbench;
  await press('MCP servers');
  await press('Add server');
  await page.locator('::-p-aria(Paste JSON)').click();
  // Both servers run the same script with the Node that runs the tests, and the last argument
  // tells them apart.
  const run = (way: string) => ({ command: process.execPath, args: [SERVER, way] });
  await page.locator('::-p-aria(JSON configuration)').click();
  await page.keyboard.sendCharacter(JSON.stringify({ mcpServers: { calc: run('well'), broken: run('dies') } }));
  await press('Import');
  await see('no key given');

  room.model.play([{ tool: 'calc__add', input: { a: 20, b: 22 } }], 'Done.');
  const session = await room.ended(await room.start('Add them'));
  const result = session.messages.find(({ type }) => type === 'tool_result');
  expect(result?.content).toBe('42');
  // A server's tool is offered under the server's name, two underscores and its own name, as in
  // calc__add. A name with '__' and another beginning would mean that the broken server offers
  // something, too.
  const offered = room.model.requests.at(-1)!.body.tools.map((tool: any) => tool.function.name);
  expect(offered.filter((name: string) => name.includes('__')).every((name: string) => name.startsWith('calc'))).toBe(
    true,
  );

  await press('Enable calc', 'switch');
  await until(async () => {
    const answer = await page.evaluate(() => window.desktopBridge.mcp.list());
    return answer.success && answer.servers.some(({ name, enabled }) => name === 'calc' && !enabled);
  }, 'the server to be off');
});

test('after a server was deleted, the keyboard goes on in its page', async () => {
  const { page } = room.workbench;
  await go('Delete server');
  await isFocused('Cancel');
  await key('Tab');
  await key('Enter');
  // There were two servers, so a single button left means that the deletion is done. Pressing Tab
  // earlier could still land in the question.
  await until(async () => (await page.$$('::-p-aria(Delete server)')).length === 1, 'the end of the server');
  await key('Tab');
  await isFocused('Add server');
});

test('a plug-in from a registry brings a tool and a skill, and an update that is cut off leaves it whole', async () => {
  const registry = await startNpmRegistry();
  // Registered right after the start, so the registry stops even if a later line fails.
  onTestFinished(() => registry.stop());
  await registry.publish(...weatherPlugin('1.0.0'));
  const { workbench } = room;
  const install = { source: 'npm', spec: '@team/weather-plugin', registry: registry.url } as const;
  const answer = await workbench.page.evaluate(params => window.desktopBridge.plugins.install(params), install);
  expect(answer).toEqual({ ok: true, pluginId: 'weather', version: '1.0.0' });
  const config = { unit: 'kelvins', apiKey: 'a-very-secret-key' };
  await workbench.page.evaluate(
    config => window.desktopBridge.plugins.batchSave({ configs: [{ pluginId: 'weather', config }] }),
    config,
  );

  // Runs a task in which the model calls the forecast, and returns the tool's result. That text
  // holds the version and the configured unit, so '1.0.0: 20 kelvins' proves which code runs and
  // that its settings reached it.
  const askForWeather = async () => {
    room.model.play([{ tool: 'plugin-weather__forecast', input: {} }], 'Done.');
    const session = await room.ended(await room.start('How is the weather?'));
    return session.messages.find(({ type }) => type === 'tool_result')?.content;
  };
  expect(await askForWeather()).toBe('1.0.0: 20 kelvins');
  expect(JSON.stringify(room.model.requests.at(-1)!.body)).toContain('Says whether to take an umbrella');
  const written = fs.readFileSync(path.join(room.stateDir, 'openclaw.json'), 'utf8');
  expect(written).toContain('weather');
  // The engine's configuration names the plug-in but must not hold its key in plain text.
  expect(written).not.toContain('a-very-secret-key');

  // The moment in which the old version has left its place.
  await workbench.kill();
  // Rebuilds by hand what an update leaves when it is cut off: the old version sits in the staging
  // directory and its usual place is empty. The next start has to put it back, or the forecast
  // below fails.
  const staging = path.join(workbench.userData, 'crubelai-plugin-stage-x');
  fs.mkdirSync(staging);
  fs.renameSync(path.join(workbench.userData, 'third-party-extensions/weather'), path.join(staging, 'old'));
  await workbench.start();
  await room.engineRuns();
  expect(await askForWeather()).toBe('1.0.0: 20 kelvins');

  await registry.publish(...weatherPlugin('2.0.0'));
  const updates = await workbench.page.evaluate(() => window.desktopBridge.plugins.checkUpdates());
  expect(updates).toMatchObject({ updates: [{ pluginId: 'weather', latestVersion: '2.0.0', hasUpdate: true }] });
  await workbench.page.evaluate(() => window.desktopBridge.plugins.update('weather'));
  expect(await askForWeather()).toBe('2.0.0: 20 kelvins');
  expect(await workbench.page.evaluate(() => window.desktopBridge.plugins.uninstall('weather'))).toEqual({ ok: true });
  expect(await workbench.page.evaluate(() => window.desktopBridge.plugins.detect())).toEqual({ plugins: [] });
});

test('a question of a kit installs it and goes out with it, and a newer version is told', async () => {
  const { page } = room.workbench;
  const skill = path.join(room.workbench.userData, 'SKILLs/tea/green.txt');
  await press('Kits');
  await press('Tea house');
  await press('How long does green tea draw?');
  await press('Install and start');
  await page.locator('::-p-aria(Remove the kit)').wait();
  expect(fs.existsSync(skill)).toBe(true);
  room.model.play('Two minutes.');
  // Enter would send too little if it came before the question stands in the focused field. The
  // optional access covers a moment in which the focus is on an element without a value.
  await page.waitForFunction(() => (document.activeElement as HTMLTextAreaElement).value?.includes('green tea'));
  await key('Enter');
  await see('Two minutes.');
  expect(JSON.stringify(room.model.requests.at(-1)!.body)).toContain('Knows how to make tea');
  expect(JSON.stringify(room.model.requests.at(-1)!.body)).toContain('<name>Tea house</name>');
  const sessions = await page.evaluate(() => window.desktopBridge.cowork.listSessions({ limit: 1, offset: 0 }));
  const { messages } = await room.session(sessions.success ? sessions.sessions[0]!.id : '');
  expect(messages[0]!.metadata).toMatchObject({ kitIds: ['tea-house'], kitReferences: [{ name: 'Tea house' }] });

  kitStore.release('1.1.0');
  await page.reload();
  await press('Kits');
  await see('New version');
  await press('Uninstall');
  // The page and the question both have a button called Uninstall, so the selector looks inside
  // the dialog.
  await page.locator('::-p-aria([role="alertdialog"]) >>> ::-p-aria([name="Uninstall"][role="button"])').click();
  await find('Install').wait();
  expect(fs.existsSync(skill)).toBe(false);
});
