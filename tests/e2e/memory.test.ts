/*
 * Checks through the settings window which notes from MEMORY.md reach the model. The setup writes
 * the file into the state directory of a room, and the test then changes the notes in the window,
 * saves, and looks for them in the next request to a scripted model. The part with memory off
 * builds on the notes saved before it.
 */
import fs from 'node:fs';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { userOf } from '@support/user';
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

const { see, press, fill, saveSettings, key } = userOf(() => room.workbench.page);

async function openMemory() {
  await press('Settings');
  await press('Memory', 'tab');
}
/** Returns all that the model is told with a new task. */
async function askForTask(): Promise<string> {
  room.model.play('Done.');
  // The wait is set up before the task starts, so a quick request is not missed: after 2 requests
  // it waits for the third.
  const request = room.model.requested(room.model.requests.length + 1);
  await room.ended(await room.start('Help me'));
  return JSON.stringify((await request).body.messages);
}

test('an agent knows what the user has corrected, and nothing of it while memory is off', async () => {
  await openMemory();
  await room.workbench.page.locator('::-p-text(Drinks coffee)').hover();
  await press('Edit');
  await fill('Edit', 'Drinks green tea');
  await key('Enter');
  await see('Drinks green tea', 'li');
  await fill('Add something to remember', 'Likes short answers');
  await saveSettings();
  const corrected = await askForTask();
  for (const note of ['Drinks green tea', 'Lives in Wuhan', 'Likes short answers']) expect(corrected).toContain(note);
  // The loop above would also pass if the edit had added a note and kept the old one.
  expect(corrected).not.toContain('coffee');

  await openMemory();
  await press('Use memory', 'switch');
  await saveSettings();
  await room.engineRuns();
  expect(await askForTask()).not.toMatch(/green tea|Wuhan|short answers/);
});
