/*
 * Plays conversations against a scripted model and checks what the user sees on screen, from
 * running commands to plans and scrolling. One room, with its workbench and model, serves the
 * tests one after the other. A test lays down what the model will answer, starts a task or sends a
 * message, and then waits for text on the page or a message of the session. Where the moment
 * matters, a gate from untilDone or commandUntilDone holds things back until the test calls done.
 */
import fs from 'node:fs';
import path from 'node:path';
import { untilDone } from '@support/scriptedModel/untilDone';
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
const pageText = () => room.workbench.page.evaluate(() => document.body.textContent);

test('a command is watched while it runs, and the written file is at hand afterwards', async () => {
  const file = path.join(room.folder, 'notes.md');
  const watched = room.commandUntilDone();
  // The first seq writes step 1 and step 2, and the second one writes step 3 to step 5 after the
  // gate, which makes the five lines looked for below. The command itself holds 'step %g', so
  // 'step 5' on the page could come from the output alone.
  room.model.play(
    { tool: 'write', input: { path: file, content: '# Notes' } },
    { tool: 'exec', input: { command: `seq -f 'step %g' 2; ${watched.command}; seq -f 'step %g' 3 5` } },
    `All done, see [the notes](file://${file}).`,
  );
  const id = await room.start('Write the notes');
  await openTask('Write the notes');
  await see('step 2');
  expect(await pageText()).not.toContain('step 5');
  watched.done();
  await see('All done');
  await room.ended(id);
  await see('5 lines');
  // By now step 5 has been written, so its absence shows that the output is folded away behind the
  // count of lines.
  expect(await pageText()).not.toContain('step 5');

  await room.workbench.page.waitForSelector(`button[title="${file}"]`);
  expect(fs.readFileSync(file, 'utf8')).toBe('# Notes');
});

test('no line of an answer moves while one reads it, nor when the turn ends', async () => {
  const { page } = room.workbench;
  const watched = untilDone();
  const lines = Array.from({ length: 5 }, (_, number) => [{ text: `Line ${number + 1}.\n\n` }, { pause: 300 }]).flat();
  room.model.play([{ thinking: 'A long thought. '.repeat(300) }, { text: 'Line 0.\n\n' }, watched, ...lines]);
  await room.start('Think, then tell');
  await openTask('Think, then tell');
  await see('Line 0.');
  const places = await page.evaluateHandle(() => {
    const line = [...document.querySelectorAll('p')].find(({ textContent }) => textContent === 'Line 0.')!;
    const seen = new Set<number>();
    const look = () => {
      seen.add(Math.round(line.getBoundingClientRect().top));
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  watched.done();
  await see('Line 5.');
  await page.waitForSelector('[aria-label="Stop"]', { hidden: true });
  await new Promise(resolve => setTimeout(resolve, 1_000)); // what comes late would move it, too
  expect(await places.evaluate(seen => [...seen])).toHaveLength(1);
});

test('an answer of 300,000 characters is whole on screen', async () => {
  // 12 characters 250 times and two line breaks make 3,002 for a part, thus 300,200 for a hundred
  // parts.
  const parts = Array.from({ length: 100 }, () => ({ text: `${'Many words. '.repeat(250)}\n\n` }));
  const seen = untilDone();
  room.model.play([{ text: 'The beginning.\n\n' }, seen, ...parts, { text: 'The very end.' }]);
  const id = await room.start('Tell everything');
  await openTask('Tell everything');
  await see('The beginning.');
  seen.done();
  await room.ended(id);
  await see('The very end.');
});

test('a plan changes nothing until it is confirmed', async () => {
  const { page } = room.workbench;
  const file = path.join(room.folder, 'cache.txt');
  const steps = '- One step of many, with all that it needs\n'.repeat(8);
  room.model.play(`Here is my plan.\n<proposed_plan>\nSummary: add a cache\n${steps}</proposed_plan>`);
  await press('Add');
  await page.locator('::-p-aria(Plan mode)').click();
  await send('Plan a cache');
  await see('add a cache');

  room.model.play({ tool: 'write', input: { path: file, content: 'cached' } }, 'The cache is there.');
  await press('Carry out');
  await see('The cache is there.');
  expect(fs.readFileSync(file, 'utf8')).toBe('cached');
  await until(async () => !(await pageText())?.includes('Carry out'), 'the end of the question');
});

test('the built runtime reads pages, though none of this machine', async () => {
  room.model.play({ tool: 'web_fetch', input: { url: 'http://127.0.0.1:9/' } }, 'Not there.');
  const id = await room.start('Read a page');
  const { content } = await room.message(id, ({ type }) => type === 'tool_result');
  expect(content).toMatch(/127\.0\.0\.1/);
  await room.ended(id);
});

test('who has scrolled up sees a message that he sends', async () => {
  const { page } = room.workbench;
  room.model.play('One line.\n\n'.repeat(200), 'The second answer.');
  await room.ended(await room.start('Fill the page'));
  await openTask('Fill the page');
  await see('One line.');
  const scroller = await page.waitForSelector('[data-conversation-scroller]');
  await scroller!.hover();
  await page.mouse.wheel({ deltaY: -2000 });
  await page.waitForSelector('[aria-label="Go to the end"]');
  await send('And on');
  await see('The second answer.');
  // Less than 2 pixels count as the end, because scrollTop can be a fraction while the two heights
  // are rounded.
  await until(
    () =>
      scroller!.evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight < 2),
    'the end of the conversation',
  );
});
