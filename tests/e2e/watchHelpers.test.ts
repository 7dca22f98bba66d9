/*
 * Plays a task that calls two helpers and follows one of them through the window, from the waiting
 * line in the conversation to the panel and back. The helpers' answers are held until their work
 * has been seen.
 */
import { helperScript, spawn } from '@support/helperScript';
import { TaskRoom } from '@support/taskRoom';
import { userOf } from '@support/user';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

const { see, press, send } = userOf(() => room.workbench.page);

test('the user watches a helper from its call to its end', async () => {
  const { page } = room.workbench;
  let end = () => {};
  // The resolver is taken out of the promise, so both helpers stay at their pause until the test
  // calls `end`.
  const isSeen = new Promise<void>(resolve => {
    end = resolve;
  });
  room.model.play(
    ...helperScript([[spawn('Oaks'), spawn('Elms')], 'They count.', 'Seven trees.'], name => [
      { text: `I count the ${name}: ` },
      { pause: isSeen },
      { text: 'many.' },
    ]),
  );
  await send('Count the trees');
  await see('Waiting for 2 helpers');
  await press('Elms');
  await see('Working', '[data-artifact-panel]');
  end();
  await see('I count the Elms: many.', '[data-artifact-panel]');
  await press('Back');
  await see('Done', '[data-artifact-panel] h3');
  await see('Seven trees.');
  expect(await page.$$('[data-artifact-panel] section button')).toHaveLength(2);
});
