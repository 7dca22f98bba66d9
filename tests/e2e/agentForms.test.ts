/*
 * Works through the agent forms by keyboard and compares them with what the model receives. One
 * room serves the whole test, and its steps build on each other: the agent made from a template is
 * edited, offered to the default agent as a helper, deleted, and made again under the same name.
 * After each change a task is started, and the messages and tools of its model request show
 * whether the form took effect.
 */
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  // Puts the room's folder among the recent ones, so that the form can offer it by its base name
  // and no file dialog is needed.
  await room.workbench.page.evaluate(
    folder => localStorage.setItem('crubel-home-folders', JSON.stringify({ byAgent: {}, recent: [folder] })),
    room.folder,
  );
  await room.workbench.agreeToPrivacy();
  await isComposing();
});
afterAll(() => room.close());

/**
 * The page is passed as a function because this line runs on loading, before beforeAll has
 * assigned the room.
 */
const { see, key, isFocused, go, pressFocused, write, writeInto, isComposing } = userOf(() => room.workbench.page);

/** In an open menu, by the first letter. */
async function choose(name: string) {
  await key(name[0] as 'A');
  await pressFocused(name);
}

/** Gives the current agent a task, and returns what the model is told with it. */
async function askForTask(): Promise<string> {
  room.model.play('Done.');
  await isComposing();
  // Taken before the prompt is sent, so it is the number of the request to come: after two
  // requests, the third is awaited.
  const number = room.model.requests.length + 1;
  await room.workbench.page.keyboard.type('Help me');
  await key('Enter');
  const { body } = await room.model.requested(number);
  await see('Done.');
  // As JSON, a line break in a message becomes a backslash and an n, which is why the expected
  // texts below are written with a double backslash.
  return JSON.stringify([body.messages, body.tools]);
}

test('an agent is made, changed, deleted and made again without a mouse, and the model is told what its form shows', async () => {
  await go('New agent');
  await isFocused('Name');
  await go('From a template');
  await go('Lesson Planner');
  await isFocused('Name');
  await write('Tutor');
  await go('Default working folder');
  await go(path.basename(room.folder));
  // The next keys are meant for the form, so the list of folders must be gone first.
  await until(async () => !(await room.workbench.page.$('[aria-label="Working folder"]')), 'the end of the list');
  await go('Profile', 'ArrowRight');
  await go('About you', 'End');
  await write('I teach chemistry.');
  await go('Instructions', 'ArrowRight');
  await go('Skill creator', 'Space');
  await go('Create');
  const first = await askForTask();
  const [lessons, skill] = ['Help teachers and parents prepare lessons', '<id>skill-creator</id>\\n'];
  for (const text of [lessons, skill, 'I teach chemistry.', room.folder]) expect(first).toContain(text);

  await go('More for Tutor');
  await choose('Agent settings');
  await isFocused('Name');
  await go('Profile', 'ArrowRight');
  await writeInto('How it works', 'Answer in verse.');
  await go('Save');
  await go('New task with Tutor');
  const second = await askForTask();
  expect(second).toContain('Answer in verse.');
  // The new instructions must replace those of the template, not be added to them.
  expect(second).not.toContain('Help teachers and parents prepare lessons');

  await go('More for Default agent');
  await choose('Agent settings');
  await isFocused('Name');
  await go('Profile', 'ArrowLeft'); // round to the helpers
  await go('Tutor', 'Space');
  await go('Save');
  await go('New task with Default agent');
  expect(await askForTask()).toContain('Tutor');

  await go('More for Tutor');
  await choose('Delete agent');
  // Two tasks were started with Tutor, one after its creation and one after the change; the one
  // with the default agent does not count.
  await see('its tasks (2)');
  // The menu, whose entry has the same name, still has the focus for a moment.
  await room.workbench.page.waitForSelector('[aria-modal="true"]:focus-within');
  await go('Delete agent');
  await until(async () => !(await room.workbench.page.$('[aria-label="More for Tutor"]')), 'the end of the agent');

  await go('New agent');
  await isFocused('Name');
  await write('Tutor');
  await go('Create');
  const third = await askForTask();
  // The name is the same as that of the deleted agent, so anything kept under that name would turn
  // up here.
  for (const text of ['Answer in verse.', 'I teach chemistry.', 'Help me\\n']) expect(third).not.toContain(text);
});
