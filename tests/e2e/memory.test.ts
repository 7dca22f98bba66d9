import fs from 'node:fs';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  const workspace = path.join(room.stateDir, 'workspace-main');
  fs.mkdirSync(workspace, { recursive: true });
  fs.writeFileSync(path.join(workspace, 'MEMORY.md'), '# Memory\n\n- Drinks coffee\n- Lives in Wuhan\n');
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

const find = (name: string, role = 'button') => room.workbench.page.locator(`::-p-aria(${name}[role="${role}"])`);

async function openMemory() {
  await find('Settings').click();
  await find('Memory', 'tab').click();
}
async function save() {
  await room.workbench.page.locator('[role="dialog"] footer ::-p-text(Save)').click();
  await until(
    () => room.workbench.page.evaluate(() => !document.querySelector('[role="dialog"]')),
    'the end of the save',
  );
}
/** Returns all that the model is told with a new task. */
async function askForTask(): Promise<string> {
  room.model.play('Done.');
  const request = room.model.requested(room.model.requests.length + 1);
  await room.ended(await room.start('Help me'));
  return JSON.stringify((await request).body.messages);
}

test('an agent knows what the user has corrected, and nothing of it while memory is off', async () => {
  await openMemory();
  await room.workbench.page.locator('::-p-text(Drinks coffee)').hover();
  await find('Edit').click();
  await find('Edit', 'textbox').fill('Drinks green tea');
  await room.workbench.page.keyboard.press('Enter');
  await room.workbench.page.locator('li ::-p-text(Drinks green tea)').wait();
  await find('Add something to remember', 'textbox').fill('Likes short answers');
  await save();
  const corrected = await askForTask();
  for (const note of ['Drinks green tea', 'Lives in Wuhan', 'Likes short answers']) expect(corrected).toContain(note);
  expect(corrected).not.toContain('coffee');

  await openMemory();
  await find('Use memory', 'switch').click();
  await save();
  await room.engineRuns();
  expect(await askForTask()).not.toMatch(/green tea|Wuhan|short answers/);
});
