/*
 * Uses one room to try what can be done with a conversation besides prompting: asking aside,
 * exporting, pursuing a goal, editing again and forking. The model follows a script while the
 * tests act through the visible page, and the outcome is read from the stored session, the saved
 * files or the screen. Each test starts a task with a title of its own, by which it is found in
 * the list.
 */
import fs from 'node:fs';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

const { see, press, openTask, send } = userOf(() => room.workbench.page);

test('a question aside is answered while the task goes on, and leaves no trace in it', async () => {
  const { page } = room.workbench;
  // The command in the script runs until done() is called, which keeps the task at work while the
  // question is asked.
  const answered = room.commandUntilDone();
  // The second reply looks into the request, so that the words about nine minutes go to the
  // question aside and not to the task itself.
  room.model.play(
    [{ text: 'The first step took nine minutes.' }, { tool: 'exec', input: { command: answered.command } }],
    request => {
      const asked = JSON.stringify(request.body.messages);
      return asked.includes('A question aside') ? 'It took **nine minutes**.' : 'Done with it all.';
    },
    'Done with it all.',
  );
  const id = await room.start('Do the steps');
  await openTask('Do the steps');
  await see('nine minutes');

  const answer = await page.waitForSelector('[data-cowork-assistant-message-id] p');
  const box = (await answer!.boundingBox())!;
  // Text is marked as with a hand: pressed just inside the paragraph and drawn 180 pixels to the
  // right. The steps produce moves in between, as a real drag does.
  await page.mouse.move(box.x + 2, box.y + box.height / 2);
  await page.mouse.down();
  await page.mouse.move(box.x + 180, box.y + box.height / 2, { steps: 5 });
  await page.mouse.up();
  await see('Ask aside');
  await press('Ask aside');
  await page.keyboard.type('How long was it?');
  await page.keyboard.press('Enter');
  await see('It took');
  // The command ends after the answer aside has been seen, which proves that the answer did not
  // wait for the task.
  answered.done();
  const session = await room.ended(id);
  expect(session.messages.map(({ type }) => type)).toEqual([
    'user',
    'assistant',
    'tool_use',
    'tool_result',
    'assistant',
  ]);
  expect(JSON.stringify(session.messages)).not.toContain('How long was it?');
});

test('a conversation is taken along as text, picture and data', async () => {
  const { page } = room.workbench;
  // Sixty paragraphs make the conversation taller than the window, which the height of the picture
  // is checked for below.
  room.model.play('First answer.\n\n'.repeat(60), 'Second answer.');
  const id = await room.start('Tell me twice');
  await room.ended(id);
  await room.say(id, 'And now?');
  await room.ended(id);

  const home = path.join(path.dirname(room.workbench.userData), 'home');
  /** Saves the file under the name that the dialog proposes. */
  const save = async (item: string, extension: string) => {
    await press(item, 'menuitem');
    await page.waitForSelector('::-p-aria(File name[role="textbox"])', { timeout: 20_000 });
    await page.keyboard.press('Enter');
    // Gives something false while the file is missing or still empty, so until keeps asking and
    // does not take a file that has just been created for a finished one.
    const read = () => {
      const name = fs.readdirSync(home).find(file => file.endsWith(extension));
      const bytes = name && fs.readFileSync(path.join(home, name));
      return bytes && bytes.length > 0 && bytes;
    };
    return until(read, `the file ${extension}`);
  };
  await page.locator('nav ::-p-text(Tell me twice)').hover();
  await press('More for Tell me twice');
  await press('Export', 'menuitem');
  expect((await save('Markdown', '.md')).toString()).toMatch(
    /^# Tell me twice\n.*## 🤖 Assistant\n\nSecond answer\.\n$/s,
  );
  await press('Export');
  // Two prompts and two answers make four messages.
  expect(JSON.parse((await save('JSON', '.json')).toString()).messages).toHaveLength(4);
  await press('Export');
  // A zip archive begins with the letters PK.
  expect((await save('Diagnostics', '.zip')).subarray(0, 2).toString()).toBe('PK');
  await press('Export');
  // The toast of the last file is still there. It must not be in the picture.
  const isAboveAll = page.waitForSelector('[role="dialog"]:popover-open');
  // The wait for the open popover began before this save, because the popover may be gone by the
  // time the file is complete.
  const picture = await save('Picture', '.png');
  await isAboveAll;
  // Width and height stand at the beginning of the file. The conversation is longer than the window.
  expect(picture.readUInt32BE(16)).toBe(856);
  // In a PNG the height starts at byte 20, after the signature of 8 bytes, the length and name of
  // the first chunk with 4 each, and the width with 4.
  expect(picture.readUInt32BE(20)).toBeGreaterThan(2_000);
  await see('The picture was saved');
});

test('a goal is set from the menu and pursued, and an early answer begins another task', async () => {
  const { page } = room.workbench;
  room.model.play('I am ready.');
  const id = await room.start('Prepare');
  await room.ended(id);
  await openTask('Prepare');
  await see('I am ready.');
  await press('Add');
  await press('Goal', 'menuitem');
  // The first reply ends without the goal tool, so the program has to go on by itself. The second
  // reports the goal as complete, and the third closes the turn.
  room.model.play('One.', [{ tool: 'goal', input: { action: 'complete', note: 'Counted.' } }], 'Counted to two.');
  await send('Count to two');
  await see('Goal reached');
  await page.waitForSelector('[role="status"][aria-label^="Complete"]');

  const [question] = await page.$$('[data-export-role="user-message"]');
  await question!.hover();
  await press('Edit again');
  expect(await page.$eval('textarea', field => field.value)).toBe('Prepare');
  // The fork starts at the first answer, so the prompt about counting, which came later, must be
  // missing from it.
  await page.locator('::-p-text(I am ready.)').hover();
  await press('Fork from here');
  await see('Prepare (fork)');
  await until(async () => !(await page.$('::-p-text(Count to two)')), 'the fork');
});
