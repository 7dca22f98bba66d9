/*
 * Fills a task with 10,000 messages and checks that one can still move through it, find it and
 * write in it. The setup creates the task through the program, stops it, adds the rows to its
 * database directly and starts it again. The tests then build on each other: the second looks for
 * an answer that the first has received, and the third opens the same task. Helpers read message
 * numbers off the page and spoil the stored drafts.
 */
import { randomUUID } from 'node:crypto';
import path from 'node:path';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { userOf } from '@support/user';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';

const LONG_TASK = 'A task of 10,000 messages';

let room: TaskRoom;
let longTask: string;
/**
 * A function, because room is assigned in beforeAll, after userOf has been given its way to the
 * page.
 */
const page = () => room.workbench.page;
const { see, press, openTask, send, go } = userOf(page);

beforeAll(async () => {
  room = await TaskRoom.open();
  await page().evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
  room.model.play('Ready.');
  const { id } = await room.ended(await room.start(LONG_TASK));
  // The program is stopped while another process writes to its database, and shows the added
  // messages after the next start.
  await room.workbench.stop();
  longTask = id;
  fill(id);
  await room.workbench.start();
  await room.engineRuns();
});
afterAll(() => room.close());

/** Adds messages until there are 10,000, each with its number. */
function fill(sessionId: string): void {
  const db = new Database(path.join(room.workbench.userData, 'crubelai.sqlite'));
  const insert = db.prepare(
    `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
     VALUES (?, ?, ?, ?, '{"isFinal":true}', ?, ?)`,
  );
  // One transaction for the whole loop saves a commit for each of the thousands of rows, and
  // leaves none of them behind if one fails.
  db.transaction(() => {
    // The prompt and "Ready." are the first two messages, so numbering goes on at 3. Odd numbers
    // are questions and even ones answers: 3 becomes "No. 3: Question", and 10,000 is an answer.
    for (let number = 3; number <= 10_000; number += 1) {
      const [type, text] = number % 2 ? ['user', 'Question'] : ['assistant', 'Some words of an answer. '.repeat(12)];
      insert.run(randomUUID(), sessionId, type, `No. ${number}: ${text}`, Date.now(), number);
    }
  })();
  db.close();
}

/** Numbers of the messages in view, from top to bottom. */
const numbersInView = () =>
  page().$$eval('[data-rail-message-id]', blocks =>
    blocks
      .filter(block => block.getBoundingClientRect().bottom > 60 && block.getBoundingClientRect().top < 420)
      .map(block => Number(/No\. (\d+)/.exec(block.textContent)?.[1] ?? 0)),
  );

/** Waits until the page has stored what was typed, and puts something unreadable beside each kind of texts. */
const damageKeptTexts = (typed: string) =>
  page().evaluate(async typed => {
    const answerOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const database = await answerOf(indexedDB.open('keyval-store'));
    const open = () => database.transaction('keyval', 'readwrite').objectStore('keyval');
    let texts = open();
    let stored = await answerOf(texts.get('typed-texts'));
    // An IndexedDB transaction ends once it has no request left, so each round opens a new one and
    // sees what has been written since. The last one is still usable for the put below, because
    // nothing else is awaited in between.
    while (!JSON.stringify(stored)?.includes(typed)) {
      texts = open();
      stored = await answerOf(texts.get('typed-texts'));
    }
    // savedAt is no kind of texts and is put back unchanged. The other entries gain a number under
    // the name broken, and steerDrafts, written last, becomes null as a whole.
    const { savedAt, ...kept } = stored;
    const damaged = Object.entries(kept).map(([name, entries]) => [name, { ...(entries as object), broken: 7 }]);
    await answerOf(texts.put({ savedAt, ...Object.fromEntries(damaged), steerDrafts: null }, 'typed-texts'));
  }, typed);

test('one jumps to any place of a long task, reads on, and is back at its end for the next prompt', async () => {
  await openTask(LONG_TASK);
  await see('No. 10000:');
  const rail = await page().waitForSelector('[role="toolbar"]');
  await rail!.evaluate(element => element.scrollTo(0, 0));
  await (await page().waitForSelector('[data-line="4"]'))!.click();
  await see('No. 9:');

  const scroller = await page().waitForSelector('[data-conversation-scroller]');
  await scroller!.hover();
  const read: number[] = [];
  while ((read.at(-1) ?? 0) < 150) {
    // Neighbouring views overlap, so numbers up to the last one read are dropped. That also
    // removes the 0 which stands for a block without a number.
    read.push(...(await numbersInView()).filter(number => number > (read.at(-1) ?? 0)));
    const top = await scroller!.evaluate(({ scrollTop }) => scrollTop);
    await page().mouse.wheel({ deltaY: 250 });
    // The browser scrolls in a thread of its own, so the page learns of it later: never if the next messages are missing.
    await scroller!.evaluate(async (element, before) => {
      const frame = () => new Promise(resolve => requestAnimationFrame(resolve));
      // Waits up to 30 frames for the new position and then one more, so that the page can draw
      // before the numbers are read again.
      for (let frames = 0; frames < 30 && element.scrollTop === before; frames += 1) await frame();
      await frame();
    }, top);
  }
  // Each number must be one higher than the one before. After 9 and 10, a 12 would mean that a
  // message was skipped while scrolling.
  expect(read).toEqual(read.map((_, index) => read[0]! + index));
  await page().focus('textarea');
  await page().keyboard.press('End');
  await see('No. 10000:');

  room.model.play('The newest answer.');
  await send('And now?');
  await see('The newest answer.');
  await see('No. 10000:');
}, 90_000);

test('a task is found and opened by keyboard alone', async () => {
  await press('New task');
  await go('Search tasks');
  await page().waitForSelector('[role="combobox"]:focus');
  await page().keyboard.type('10,000');
  await until(() => page().$('[role="option"] mark'), 'the task');
  await page().keyboard.press('Enter');
  await see('The newest answer.');
});

test('what was typed outlives a killed browser, and what waits is sent', async () => {
  let release = () => {};
  // The first answer is held until release is called, so the two follow-ups have to wait in line.
  const held = new Promise<void>(resolve => {
    release = resolve;
  });
  const asked = room.model.requests.length;
  room.model.play(async () => {
    await held;
    return 'At last.';
  });
  await send('Take your time');
  await room.model.requested(asked + 1);
  for (const text of ['First follow-up', 'Second follow-up']) {
    await send(text);
    await until(() => page().$(`[aria-label="Waiting: ${text}"]`), text);
  }
  await press('New task');
  await page().locator('textarea').fill('Half a thou');

  // The text must be in the store before the browser is killed. The spoilt entries beside it must
  // not keep it from coming back.
  await damageKeptTexts('Half a thou');
  await room.workbench.killBrowser();
  await page().waitForFunction(() => document.querySelector('textarea')?.value === 'Half a thou');
  // No click comes before this, so the field must have the focus again and the caret at the end
  // for "Half a thou" to become "Half a thought".
  await page().keyboard.type('ght');
  await page().reload(); // at once, before the usual time of storing
  await page().waitForFunction(() => document.querySelector('textarea')?.value === 'Half a thought');
  await openTask(LONG_TASK);
  await page().waitForSelector('[aria-label="Waiting: Second follow-up"]');
  // Both replies are queued before the first answer is let go, since the waiting prompts are then
  // sent without further action.
  room.model.play('To the first.', 'To the second.');
  release();
  await see('To the second.');
  const said = (await room.session(longTask)).messages.slice(-6).map(({ content }) => content);
  // Prompts and answers alternate, which shows that the second follow-up was sent after the first
  // had been answered.
  expect(said).toEqual([
    'Take your time',
    'At last.',
    'First follow-up',
    'To the first.',
    'Second follow-up',
    'To the second.',
  ]);
}, 60_000);
