/*
 * Uses the page for scheduled tasks as a person would: sets up a task in the form, runs it, looks
 * through its history, changes the language, types dates and deletes by keyboard. The first test
 * saves the daily task "Tea", which later tests look for and the last one deletes, so the order
 * matters. Where a precise moment counts, tasks are created or started through `desktopBridge`
 * instead of the form. Requests to the scripted model add up over the whole file, so later tests
 * count from the number already made.
 */
import { writeFileSync } from 'node:fs';
import { arrowTo, tabTo } from '@support/keyboard';
import { untilDone } from '@support/scriptedModel/untilDone';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

// `Etc/GMT-12` is twelve hours ahead of UTC, despite its sign. At 08:00 UTC the program thus sees
// 20:00, and at 15:00 UTC it stays at 15:00, so the local hour begins between 12 and 23.
beforeAll(async () => {
  // Where it is afternoon now, because the task's "every day at 09:00" must not come during the test.
  room = await TaskRoom.open({ env: { TZ: new Date().getUTCHours() < 12 ? 'Etc/GMT-12' : 'UTC' } });
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

const { find, see, press, fill, key, isFocused, go } = userOf(() => room.workbench.page);

test('a task is set up in the form, runs, and shows what came of it', async () => {
  await press('Scheduled tasks');
  await see('Start from a template');
  await press('Schedule a task');
  // Saving the empty form must name what is missing and put the focus into that field.
  await press('Save');
  await see('Enter a name');
  await isFocused('Name');
  await fill('Name', 'Tea');
  await fill('What should the agent do?', 'Make tea.');
  await press('Save');
  // The form's schedule was left untouched, so this is its default.
  await see('Every day at 09:00');

  const notes = `${room.folder}/notes.md`;
  writeFileSync(notes, 'Three minutes, not five.');
  room.model.play(`Tea is ready, with [notes](${notes}).`);
  // As the impatient do.
  await find('Run now').click({ count: 2 });
  await see('Tea is ready');
  // The first request of this room, since nothing was asked of the model before. `JSON.stringify`
  // escapes the quotes inside the message, hence the backslashes in the expected text.
  const { body } = await room.model.requested(1);
  expect(JSON.stringify(body.messages)).toContain('the scheduled task \\"Tea\\"');
  await room.workbench.page.locator('li ::-p-text(Tea is ready)').click();
  await see('Make tea.', '[role=dialog]');
  // Opens the linked file in a second dialog on top of that of the run.
  await room.workbench.page.locator(`[role=dialog] button[title="${notes}"]`).click();
  await see('Three minutes, not five.');
  // Each Escape may close only the topmost dialog: two become one, then none.
  for (const left of [1, 0]) {
    await key('Escape');
    await until(async () => (await room.workbench.page.$$('[role=dialog]')).length === left, 'the end of a dialog');
  }
  await press('Back');
});

test('a task runs at its moment while nobody looks', async () => {
  room.model.play('Reminded.');
  const { page } = room.workbench;
  const id = await page.evaluate(async at => {
    const answer = await window.desktopBridge.scheduledTasks.create({
      name: 'Soon',
      description: '',
      enabled: true,
      schedule: { kind: 'at', at },
      sessionTarget: 'isolated',
      wakeMode: 'now',
      payload: { kind: 'agentTurn', message: 'Remind me.' },
    });
    return answer.success ? answer.task.id : answer.error;
  }, new Date(Date.now() + 3_000).toISOString());
  const runs = () => page.evaluate(task => window.desktopBridge.scheduledTasks.listRuns(task), id);
  const answer = await until(async () => {
    const found = await runs();
    // While there is no run yet, this gives `false` and the polling goes on.
    return found.success && found.runs.length > 0 && found;
  }, 'the run');
  // Matching against an array also fixes its length, so the task ran exactly once.
  expect(answer.runs).toMatchObject([{ status: 'success', summary: 'Reminded.' }]);
});

test("a task's run leaves the answer alone that the user is waiting for", async () => {
  const { page } = room.workbench;
  const asked = room.model.requests.length;
  const ran = untilDone();
  room.model.play([{ text: 'One, ' }, ran, { text: 'two.' }]);
  const sessionId = await room.start('Count.');
  // The user's message must have reached the model before the next reply is queued. Otherwise the
  // run could take the reply that is meant for the user.
  await room.model.requested(asked + 1);
  room.model.play('Tea again.');
  await page.evaluate(async () => {
    const answer = await window.desktopBridge.scheduledTasks.list();
    // Nothing is started if the list is not ready or has no "Tea"; the wait for the second request
    // would then fail.
    const task = answer.success && answer.ready !== false && answer.tasks.find(({ name }) => name === 'Tea');
    if (task) await window.desktopBridge.scheduledTasks.runManually(task.id);
  });
  // The run reaches the model while the user's answer is still held open, so the two really
  // overlap.
  await room.model.requested(asked + 2);
  ran.done();
  const { messages } = await room.ended(sessionId);
  // Nothing of the run may appear here, neither its message nor "Tea again."
  expect(messages.map(({ content }) => content)).toEqual(['Count.', 'One, two.']);
});

test('a task appears on the open page when the agent has set it up', async () => {
  const asked = room.model.requests.length;
  const opened = untilDone();
  // A date far ahead, so that the task does not come due during the tests.
  const job = { name: 'Call mum', schedule: { kind: 'at', at: '2040-05-13T09:00:00Z' }, message: 'Remind the user.' };
  // The pause comes before the tool call, so the page is already open when the task is created. It
  // then has to show the newcomer without being opened again.
  room.model.play([{ text: 'One moment.' }, opened, { tool: 'cron', input: { action: 'add', job } }], 'I will.');
  const sessionId = await room.start('Remind me to call mum.');
  await room.model.requested(asked + 1);
  await press('Scheduled tasks');
  await see('Every day at 09:00');
  opened.done();
  await room.ended(sessionId);
  await see('Call mum', 'li h3');
});

test('the page follows a change of the language', async () => {
  const { page } = room.workbench;
  // The button for the settings is named in the language shown at the moment, so the caller passes
  // its name: "Settings" on the way to Chinese, "设置" on the way back. The tests that follow rely
  // on English again.
  const choose = async (settings: string, language: string) => {
    await press(settings);
    await page.locator(`[role=dialog] ::-p-text(${language})`).click();
    await key('Escape');
  };
  await press('Scheduled tasks');
  await see('Every day at 09:00');
  await choose('Settings', '中文');
  await see('每天 09:00');
  await choose('设置', 'English');
  await see('Every day at 09:00');
});

test('dates can be typed, in the history and in the form', async () => {
  const { page } = room.workbench;
  // Types bare digits into a date field that was reached by Tab. In `11112030` day and month are
  // both 11, so it does not matter which of them the field asks for first.
  const type = async (field: string, date: string) => {
    await tabTo(page, field);
    await page.keyboard.type(date);
  };
  await press('Scheduled tasks');
  await page.locator('[role=tab] ::-p-text(History)').click();
  // An end in the future keeps today's run of "Tea" within the range.
  await type('To', '11112030');
  await see('Tea', 'li');
  await press('Schedule a task');
  await fill('Name', 'Later');
  await fill('What should the agent do?', 'Wait.');
  await go('When?');
  await arrowTo(page, 'Once', 'ArrowUp');
  await key('Enter');
  await type('Date', '11112030');
  // Enter in the date field saves the form; nobody presses Save.
  await key('Enter');
  await see('Once · 11/11/2030');
  await press('Back');
});

test('by keyboard alone, a task is deleted and the focus stays in the page', async () => {
  const { page } = room.workbench;
  await press('Scheduled tasks');
  await go('More for "Tea"');
  await arrowTo(page, 'Delete', 'ArrowDown');
  await key('Enter');
  await see('Delete "Tea"?');
  await go('Delete task');
  // The button that opened the menu went away with its task. The focus must land on one that still
  // exists, or someone without a mouse would lose their place.
  await isFocused('Schedule a task');
});
