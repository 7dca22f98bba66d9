/*
 * Follows the files an agent makes from the conversation to the panel that draws them, with a
 * scripted model giving the agent's answers. The tests share one room and one page and have to run
 * in order: the first has the files made, and the later ones rewrite, search, quote and delete
 * them. A generator script is called with a number that turns up in the report, so a second call
 * with another number counts as a correction. What is drawn may sit in an iframe and takes time,
 * so most checks poll until the text or image is there.
 */
import fs from 'node:fs';
import path from 'node:path';
import { tabTo } from '@support/keyboard';
import { untilDone } from '@support/scriptedModel/untilDone';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import type { Frame, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
let page: Page;

beforeAll(async () => {
  room = await TaskRoom.open();
  ({ page } = room.workbench);
  await page.setViewport({ width: 1440, height: 900 });
  await room.workbench.agreeToPrivacy();
});
afterAll(() => room.close());

/**
 * A function goes in because `page` has no value yet when this line runs; `beforeAll` sets it
 * later.
 */
const { see, openTask, send, isFocused, go, pressFocused, isComposing } = userOf(() => page);

const MAKE_RESULTS = `node "${path.resolve('tests/support/makeResults.mjs')}"`;
/**
 * Ten files. The last one has a blank and a `#` in its folder name, which a link or a card could
 * easily cut short or misread.
 */
const FILES = [
  ...['report.docx', 'budget.xlsx', 'deck.pptx', 'paper.pdf', 'people.csv', 'flow.mmd', 'logo.svg', 'notes.md'],
  ...['tool.py', 'site #1/index.html'],
];
/**
 * The angle brackets let a Markdown link target contain blanks, as in `site #1/index.html`. `at`
 * is declared below, which works because `linksTo` is first called inside a test.
 */
const linksTo = (files: string[]) => files.map(file => `- [${file}](<file://${at(file)}>)`).join('\n');
const at = (file: string) => path.join(room.folder, file);
const card = (file: string) => `button[title="${at(file)}"]`;

/** What the shown result says, in whichever frame it is drawn. */
async function textOfResult(): Promise<string> {
  // A frame can go away or reload while it is being read. Its failure then counts as empty text,
  // and the next round of polling reads the frames anew. Frames without a panel in them give the
  // text of their whole body.
  const read = (frame: Frame) =>
    frame
      .evaluate(
        () => (document.querySelector('[data-artifact-panel] > div:last-child') ?? document.body).textContent ?? '',
      )
      .catch(() => '');
  return (await Promise.all(page.frames().map(read))).join('\n');
}
const showsResult = (text: string) => until(async () => (await textOfResult()).includes(text), `"${text}"`, 20_000);

test('what an agent makes is there to be seen, the best of it by itself, while its user writes on', async () => {
  // The model's answer halts at this entry until `done()`, so the user can be in the middle of a
  // sentence when the results arrive.
  const typed = untilDone();
  room.model.play({ tool: 'exec', input: { command: `${MAKE_RESULTS} 41` } }, [
    { text: 'Here it is.\n\n' },
    typed,
    { text: linksTo(FILES) },
  ]);
  const id = await room.start('Make a report');
  await openTask('Make a report');
  await see('Here it is');
  await page.locator('textarea').click();
  await page.keyboard.type('And now ');
  // Half of the sentence is typed before the links come and half after the panel has opened. If
  // the panel took the focus, the second half would be missing from the text field below.
  typed.done();
  await room.ended(id);
  await page.waitForSelector('[data-artifact-panel] iframe');
  // The page takes the focus whenever it can. Whatever a test does in it would count as a click of the user.
  await page.keyboard.type('the next thing', { delay: 100 });
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('And now the next thing');
  // No card has been clicked so far, so the panel must have picked this result by itself.
  await showsResult('The page works');
  // Seven of the ten cards are folded away behind this button and have to be unfolded before the
  // loops below can click any of them.
  await page.locator('::-p-text(7 more)').click();

  for (const [file, text] of [
    ['report.docx', 'The total of chapter 1 is 41'],
    ['budget.xlsx', '=SUM(B2:B3)'],
    ['people.csv', '北京'],
    ['notes.md', 'All chapters are there'],
    ['tool.py', 'return sum(costs)'],
  ] as const) {
    await page.locator(card(file)).click();
    await showsResult(text);
  }
  // These are drawn as images. `naturalWidth` stays 0 until an image has loaded, so an empty or
  // broken one does not pass.
  for (const file of ['deck.pptx', 'flow.mmd', 'logo.svg']) {
    await page.locator(card(file)).click();
    await page.waitForFunction(() =>
      [...document.querySelectorAll<HTMLImageElement>('[role=tabpanel] img')].some(image => image.naturalWidth),
    );
  }
});

test('a corrected number changes before the eyes of who reads the report', async () => {
  await page.locator(card('report.docx')).click();
  await showsResult('The total of chapter 1 is 41');
  const frame = await page.waitForSelector('[data-artifact-panel] iframe[sandbox="allow-same-origin"]');
  const { x, y } = (await frame!.boundingBox())!;
  // The wheel acts on what lies under the mouse, so the pointer first has to be inside the frame.
  await page.mouse.move(x + 100, y + 300);
  await page.mouse.wheel({ deltaY: 900 });
  // The panel may hold several iframes, and the one that has been scrolled counts: positions 0 and
  // 900 give 900. A frame whose document cannot be reached counts as 0.
  const scrolledTo = () =>
    page.evaluate(() =>
      Math.max(
        ...[...document.querySelectorAll<HTMLIFrameElement>('[data-artifact-panel] iframe')].map(
          ({ contentDocument }) => contentDocument?.scrollingElement?.scrollTop ?? 0,
        ),
      ),
    );
  await until(async () => (await scrolledTo()) === 900, 'the scrolled page');

  room.model.play({ tool: 'exec', input: { command: `${MAKE_RESULTS} 42` } }, 'Corrected.');
  await send('It should be 42');
  await showsResult('The total of chapter 1 is 42');
  // The report has been drawn again with the new number, yet the reader must still be at the same
  // place.
  expect(await scrolledTo()).toBe(900);
  await see('Corrected');
});

test('results are found, quoted and read by keyboard alone', async () => {
  // Shortcuts leave text fields alone.
  await tabTo(page, 'New task');
  const press = async (...keys: Parameters<typeof page.keyboard.press>[0][]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // The modifiers are held with `down` and `up`, because `press` would let go of them before the
  // letter comes.
  const toggle = async () => {
    await page.keyboard.down('Control');
    await page.keyboard.down('Shift');
    await press('KeyB');
    await page.keyboard.up('Shift');
    await page.keyboard.up('Control');
  };
  await toggle();
  await until(async () => !(await page.$('[data-artifact-panel]')), 'the closed panel');
  await toggle();
  // The reopened panel gives the focus to the result that was open when the previous test ended.
  await isFocused('report.docx');
  await go('Open a tab');
  await pressFocused('Files'); // the first item of the menu
  await isFocused('Files');
  await tabTo(page, 'Search files');
  await page.keyboard.type('notes');
  await press('ArrowDown', 'Enter');
  await showsResult('All chapters are there');
  await page.keyboard.down('Control');
  await press('KeyA');
  await page.keyboard.up('Control');
  await go('Add to chat');
  await isComposing();
  // The count of excerpts stands beside the text field and not in its value, so the text of the
  // surrounding element is read.
  expect(await page.$eval('textarea', field => field.closest('div')!.parentElement!.textContent)).toContain(
    'Excerpts: 1',
  );

  await go('Source');
  // The asterisks are visible only in the raw Markdown; the drawn note above reads the same
  // sentence without them.
  await showsResult('All *chapters* are there');
});

test('cards and tabs match what is on the disk', async () => {
  fs.rmSync(at('notes.md'));
  await see('This is how it looked before');
  await page.reload();
  await openTask('Make a report');
  // Without `notes.md` nine files are left, so the button counts six where it counted seven
  // before.
  await page.locator('::-p-text(6 more)').click();
  // Waiting for a card that was folded away shows that the list is open. Only then does the
  // absence of the deleted file's card mean something.
  await page.waitForSelector(card('tool.py'));
  expect(await page.$(card('notes.md'))).toBeNull();
});
