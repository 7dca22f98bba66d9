import { existsSync, mkdirSync } from 'node:fs';
import type { CoworkSession } from '@shared/cowork/records';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
let taskId: string;

const page = () => room.workbench.page;
const sees = (text: string) => page().locator(`::-p-text(${text})`).wait();
const picture = async (name: string) => {
  const dir = process.env.PICTURES;
  if (!dir) return;
  if (!existsSync(dir)) mkdirSync(dir);
  await page().screenshot({ path: `${dir}/${name}.png` });
};

async function createTask(name: string, message: string, at: number): Promise<string> {
  const answer = await page().evaluate(value => window.desktopBridge.scheduledTasks.create(value), {
    name,
    description: '',
    enabled: true,
    schedule: { kind: 'at' as const, at: new Date(at).toISOString() },
    sessionTarget: 'isolated' as const,
    wakeMode: 'now' as const,
    payload: { kind: 'agentTurn' as const, message },
  });
  if (!answer.success) throw new Error(answer.error);
  return answer.task.id;
}
const runNow = () => page().evaluate(id => window.desktopBridge.scheduledTasks.runManually(id), taskId);
const sessions = () =>
  page().evaluate(async () => {
    const answer = await window.desktopBridge.cowork.listSessions({});
    return answer.success ? answer.sessions : [];
  });
const conversation = () =>
  until(async () => (await sessions()).find(({ title }) => title === '[Scheduled] Tea'), 'the conversation');
const texts = ({ messages }: CoworkSession) => messages.map(({ content }) => content);
/** The conversation once it has so many messages and rests. */
const settled = async (count: number) => {
  const { id } = await conversation();
  return until(async () => {
    const session = await room.session(id);
    return session.status !== 'running' && session.messages.length >= count && session;
  }, `${count} messages`);
};

beforeAll(async () => {
  room = await TaskRoom.open();
  await page().evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  await page().reload();
});
afterAll(() => room.close());

test('a task runs with the window closed, and its conversation goes on after a restart', async () => {
  room.model.play([{ text: 'Tea ' }, { pause: 1_500 }, { text: 'is ready.' }]);
  taskId = await createTask('Tea', 'Make tea.', Date.now() + 1_000);
  await sees('[Scheduled] Tea');
  await page().locator('::-p-text([Scheduled] Tea)').click();
  await sees('Make tea.');
  await picture('running');
  await sees('Tea is ready.');
  expect(texts(await settled(2))).toEqual(['Make tea.', 'Tea is ready.']);
  await picture('done');

  await room.workbench.restart();
  await room.engineRuns();
  room.model.play('More tea.');
  await runNow();
  expect(texts(await settled(4))).toEqual(['Make tea.', 'Tea is ready.', 'Make tea.', 'More tea.']);
  expect(await sessions()).toHaveLength(1);
  await page().locator('::-p-text([Scheduled] Tea)').click();
  await sees('More tea.');
  await picture('again');
});
