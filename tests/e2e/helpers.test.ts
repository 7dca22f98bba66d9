import fs from 'node:fs';
import path from 'node:path';
import { helperScript, isHelper, spawn } from '@support/helperScript';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

const runsOf = (parentSessionId: string) =>
  room.workbench.page.evaluate(async id => {
    const answer = await window.desktopBridge.cowork.listSubagentSessions(id);
    return answer.success ? answer.runs : [];
  }, parentSessionId);
const historyOf = (parentSessionId: string, runId: string) =>
  room.workbench.page.evaluate(
    async options => {
      const answer = await window.desktopBridge.cowork.getSubTaskHistory(options);
      return answer.success ? answer.messages.map(({ content }) => content) : [];
    },
    { parentSessionId, agentId: runId },
  );

test('three helpers compare three folders, and the answer holds what each has found', async () => {
  const folders = ['red', 'green', 'blue'];
  for (const name of folders) {
    fs.mkdirSync(path.join(room.folder, name));
    fs.writeFileSync(path.join(room.folder, name, `${name}.txt`), name);
  }
  room.model.play(
    ...helperScript(
      [
        folders.map(name => spawn(name)),
        'They look.',
        ({ body }) => {
          const heard = JSON.stringify(body.messages.at(-1));
          return `All: ${folders.filter(name => heard.includes(`found ${name}.txt`)).join(', ')}`;
        },
      ],
      (folder, { body }) => {
        const { role, content } = body.messages.at(-1);
        if (role !== 'tool') return { tool: 'glob', input: { pattern: `${folder}/*` } };
        return `I found ${path.basename(content.trim())}.`;
      },
      9,
    ),
  );
  const id = await room.start('Compare these three folders');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('All: red, green, blue');
  const runs = await runsOf(id);
  expect(runs.map(({ label, status }) => [label, status])).toEqual(folders.map(name => [name, 'done']));
  expect((await historyOf(id, runs[1]!.id)).at(-1)).toBe('I found green.txt.');
});

test('one stop ends the agent with all its helpers', async () => {
  const before = room.model.requests.length;
  room.model.play(
    ...helperScript(
      [[spawn('A'), spawn('B')], { tool: 'sessions_yield', input: {} }],
      () => [{ text: 'Half' }, { pause: 60_000 }],
      4,
    ),
  );
  const id = await room.start('Take your time');
  const helped = () => room.model.requests.slice(before).filter(isHelper);
  await until(() => helped().length === 2, 'both helpers');
  await room.workbench.page.evaluate(id => window.desktopBridge.cowork.stopSession(id), id);
  await until(() => helped().every(({ abandoned }) => abandoned), 'the end of their requests', 1_000);
  await until(async () => (await runsOf(id)).every(({ status }) => status === 'error'), 'the end of both', 1_000);
});

test('an agent of the same name begins without the memory of the deleted one', async () => {
  const create = () =>
    room.workbench.page.evaluate(async () => (await window.desktopBridge.agents.create({ name: 'Scout' }))?.id);
  const id = await create();
  const workspace = path.join(room.stateDir, `workspace-${id}`);
  await until(() => fs.existsSync(workspace), 'the workspace');
  fs.writeFileSync(path.join(workspace, 'MEMORY.md'), '- Likes tea\n');
  await room.workbench.page.evaluate(id => window.desktopBridge.agents.delete(id!), id);
  expect(await create()).toBe(id);
  await until(() => fs.existsSync(path.join(workspace, 'AGENTS.md')), 'the new workspace');
  expect(fs.readFileSync(path.join(workspace, 'MEMORY.md'), 'utf8')).toBe('');
  expect(fs.readdirSync(room.stateDir).filter(name => name.startsWith(`workspace-${id}.deleted-`))).toHaveLength(1);
});

test('with memory off, a request holds no word of it', async () => {
  const setMemory = (memoryEnabled: boolean) =>
    room.workbench.page.evaluate(config => window.desktopBridge.cowork.setConfig(config), { memoryEnabled });
  const requestOf = async () => {
    room.model.play(() => 'Hello.');
    await room.ended(await room.start('Hello'));
    return JSON.stringify(room.model.requests.at(-1)!.body);
  };
  fs.writeFileSync(path.join(room.stateDir, 'workspace-main/MEMORY.md'), '- Likes tea\n');
  expect(await requestOf()).toContain('Likes tea');
  await setMemory(false);
  expect(await requestOf()).not.toContain('Likes tea');
  await setMemory(true);
  expect(await requestOf()).toContain('Likes tea');
});
