import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

const SERVER = path.resolve('tests/support/mcpServer.mjs');

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  await room.workbench.page.reload();
});
afterAll(() => room.close());

const press = (name: string) => room.workbench.page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const shows = (text: string) => room.workbench.page.locator(`::-p-text(${text})`).wait();

test('the agent uses the tools of a pasted server, and another one says why it has none', async () => {
  const { page } = room.workbench;
  await press('MCP servers');
  await press('Add server');
  await page.locator('::-p-aria(Paste JSON)').click();
  const run = (way: string) => ({ command: process.execPath, args: [SERVER, way] });
  await page.locator('::-p-aria(JSON configuration)').click();
  await page.keyboard.sendCharacter(JSON.stringify({ mcpServers: { calc: run('well'), broken: run('dies') } }));
  await press('Import');
  await shows('no key given');

  room.model.play([{ tool: 'calc__add', input: { a: 20, b: 22 } }], 'Done.');
  const session = await room.ended(await room.start('Add them'));
  const result = session.messages.find(({ type }) => type === 'tool_result');
  expect(result?.content).toBe('42');
  const offered = room.model.requests.at(-1)!.body.tools.map((tool: any) => tool.function.name);
  expect(offered.filter((name: string) => name.includes('__')).every((name: string) => name.startsWith('calc'))).toBe(
    true,
  );

  await page.locator('::-p-aria([name="Enable calc"][role="switch"])').click();
  await until(async () => {
    const answer = await page.evaluate(() => window.desktopBridge.mcp.list());
    return answer.success && answer.servers.some(({ name, enabled }) => name === 'calc' && !enabled);
  }, 'the server to be off');
});
