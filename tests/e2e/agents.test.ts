/*
 * Creates and deletes agents through the bridge of the window and checks the resulting list. Both
 * tests share one workbench and depend on their order, as the second expects the agent that the
 * first one created.
 */
import fs from 'node:fs';
import path from 'node:path';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;

beforeAll(async () => {
  workbench = await startWorkbench();
});
afterAll(() => workbench.stop());

const listAgents = () =>
  workbench.page.evaluate(async () => (await window.desktopBridge.agents.list())?.map(agent => agent.id));

test('an agent that the user creates is there after a restart', async () => {
  await workbench.page.evaluate(() => window.desktopBridge.agents.create({ name: 'Code Helper' }));
  await workbench.restart();
  // The id is derived from the name: "Code Helper" becomes "code-helper". The agent "main" exists
  // without being created.
  expect(await listAgents()).toEqual(['main', 'code-helper']);
});

test('the default agent stays, and no agent reaches out of its directory', async () => {
  const answers = await workbench.page.evaluate(async () => [
    await window.desktopBridge.agents.delete('main'),
    (await window.desktopBridge.agents.create({ name: 'x', id: '../x' })) ?? null,
  ]);
  expect(answers).toEqual([false, null]);
  expect(await listAgents()).toEqual(['main', 'code-helper']);
  // The search begins one level above the user data, because an id with "../" could lead to a
  // place outside it.
  const files = fs.readdirSync(path.dirname(workbench.userData), { recursive: true, encoding: 'utf8' });
  expect(files.filter(file => path.basename(file) === 'x')).toEqual([]);
});
