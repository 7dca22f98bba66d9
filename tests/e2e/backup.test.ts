import fs from 'node:fs';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

const home = () => path.join(path.dirname(room.workbench.userData), 'home');
const click = (name: string) => room.workbench.page.locator(`::-p-aria(${name}[role="button"])`).click();
const see = (text: string) => room.workbench.page.locator(`::-p-text(${text})`).setTimeout(30_000).wait();

async function openEngineSettings(): Promise<void> {
  await click('Settings');
  await room.workbench.page.locator('::-p-aria(Agent engine[role="tab"])').click();
}

test('what changed since a backup is as before once the backup is restored', async () => {
  const { workbench } = room;
  await workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  await workbench.page.reload();
  room.model.play('The first answer.');
  const id = await room.start('The first task');
  await room.ended(id);

  await openEngineSettings();
  await click('Back up…');
  await workbench.page.locator('::-p-aria(File name[role="textbox"])').fill('备份');
  await workbench.page.keyboard.press('Enter');
  await see('The backup is done');
  const [archive] = fs.readdirSync(home()).filter(name => name.endsWith('.tar.gz'));
  expect(archive).toBe('备份.tar.gz');
  expect(fs.statSync(path.join(home(), archive!)).mode & 0o777).toBe(0o600);

  await workbench.page.evaluate(session => window.desktopBridge.cowork.deleteSession(session), id);
  await click('Restore…');
  await click('Choose a backup…');
  await workbench.page.waitForSelector('::-p-aria([role="listbox"])');
  await workbench.page.keyboard.press('End');
  await workbench.page.keyboard.press('Enter');
  await workbench.relaunched();
  await see('Your data is back');
  await workbench.page.keyboard.press('Enter');
  await room.engineRuns();
  const session = await room.session(id);
  expect(session.messages.map(({ content }) => content)).toEqual(['The first task', 'The first answer.']);
  room.model.play('The second answer.');
  await room.say(id, 'Go on');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('The second answer.');
  await until(() => fs.readdirSync(workbench.userData).every(name => !/^\.restored?$/.test(name)), 'a tidy directory');
});
