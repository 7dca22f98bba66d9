/*
 * Sets up the program from a folder of company files and checks that the model, key, agents,
 * skills, servers and hidden settings arrive. The folder lies in the user data directory and has
 * to be complete before the first start. A scripted model stands behind the company's provider, so
 * the key and the model name can be read from the requests that reach it. The second test restarts
 * the same workbench and counts on the one request that the first test has made.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { runTask } from '@support/runTask';
import { type ScriptedModel, startScriptedModel } from '@support/scriptedModel';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

const KEY = 'sk-of-the-organisation';
/**
 * The data directory does not exist yet; pack creates it along with the first file. Its parent is
 * the temporary directory, so that is what gets removed at the end.
 */
const userData = join(mkdtempSync(join(tmpdir(), 'enterprise-')), 'data');
let model: ScriptedModel;
let workbench: Workbench;

function pack(name: string, content: unknown): void {
  const file = join(userData, 'enterprise-config', name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
}

beforeAll(async () => {
  model = await startScriptedModel();
  pack('manifest.json', {
    name: 'Acme',
    version: '1',
    autoAcceptPrivacy: true,
    sync: { openclaw: true, skills: true, agents: true, mcp: true },
    ui: { 'settings.coworkMemory': 'hide' },
  });
  // The apiKey stands in single quotes, so '${ACME_KEY}' gets into the file literally. Its value
  // comes from the environment given to startWorkbench, and the first request shows that it was
  // filled in.
  pack('openclaw.json', {
    models: {
      providers: {
        acme: {
          baseUrl: model.url,
          apiKey: '${ACME_KEY}',
          api: 'anthropic-messages',
          models: [{ id: 'large', name: 'Large', contextWindow: 200_000, maxTokens: 8_192 }],
        },
      },
    },
    agents: {
      defaults: { model: { primary: 'acme/large' } },
      list: [{ id: 'writer', identity: { name: 'Acme Writer' } }],
    },
  });
  pack('skills/house-style/SKILL.md', '---\nname: house-style\ndescription: How Acme writes\n---\nBe brief.');
  pack('agents/SOUL.md', 'You work for Acme.');
  pack('mcp/servers.json', [{ name: 'acme-search', command: 'node', args: ['-e', ''] }]);
  workbench = await startWorkbench({ userData, env: { ACME_KEY: KEY } });
});
afterAll(async () => {
  await workbench.stop();
  await model.stop();
  rmSync(dirname(userData), { recursive: true, force: true });
});

async function ask(number: number) {
  model.play('Done.');
  await runTask(workbench.page, { prompt: 'Say something', cwd: userData });
  // The number counts the requests since the model started, not since the test did: 1 in the first
  // test, 2 in the second.
  return model.requested(number);
}

test('a company sets up the program by a folder', async () => {
  const { page } = workbench;
  await workbench.engineRuns();
  expect(await page.evaluate(() => window.desktopBridge.cowork.checkApiConfig())).toMatchObject({ hasConfig: true });
  const { headers, body } = await ask(1);
  expect([headers['x-api-key'], body.model]).toEqual([KEY, 'large']);
  expect(JSON.stringify(body)).toMatch(/You work for Acme.*house-style|house-style.*You work for Acme/s);
  const { agents, servers } = await page.evaluate(async () => ({
    agents: await window.desktopBridge.agents.list(),
    servers: await window.desktopBridge.mcp.list(),
  }));
  expect(JSON.stringify(agents)).toContain('Acme Writer');
  expect(JSON.stringify(servers)).toContain('acme-search');

  await page.locator('::-p-aria(Settings[role="button"])').click();
  await page.locator('::-p-aria(Models[role="tab"])').wait();
  // The Models tab is awaited first; otherwise Memory could be missing just because the settings
  // are not drawn yet.
  expect(await page.$('::-p-aria(Memory[role="tab"])')).toBeNull();
  expect(workbench.log()).not.toContain(KEY);
});

test('a second start changes nothing, and leaves the key that the user has added', async () => {
  const { page } = workbench;
  await page.evaluate(async () => {
    const config = (await window.desktopBridge.store.get('app_config')) as { providers: { acme: { apiKey: string } } };
    config.providers.acme.apiKey = 'sk-own';
    await window.desktopBridge.store.set('app_config', config);
  });
  const files = ['SKILLs/house-style/SKILL.md', 'openclaw/state/workspace-main/SOUL.md'];
  // The times of change catch a file that was written again with the same content, which a
  // comparison of text would miss.
  const look = () => ({
    files: files.map(name => statSync(join(userData, name)).mtimeMs),
    // The program's own server has another port after each start.
    config: readFileSync(join(userData, 'openclaw/state/openclaw.json'), 'utf8')
      .replace(/127\.0\.0\.1:\d+\/askuser/, '')
      .replace(/"lastTouchedAt".*/, ''),
  });
  await until(() => look().config.includes('"acme"'), 'the configuration');
  await workbench.engineRuns();
  const before = look();
  await workbench.restart();
  await workbench.engineRuns();
  // The request still carries the company's key although the store holds 'sk-own', and the user's
  // entry has to outlast the restart all the same.
  expect((await ask(2)).headers['x-api-key']).toBe(KEY);
  expect(look()).toEqual(before);
  const config = await workbench.page.evaluate(() => window.desktopBridge.store.get('app_config'));
  expect(config).toMatchObject({ providers: { acme: { apiKey: 'sk-own' } } });
});
