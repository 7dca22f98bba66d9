// A 57 KB answer that arrives in a conversation of 879 messages: the whole program at work.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { longAnswer } from './support/answer.mjs';
import { mark } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

/**
 * Prepares a long conversation in the program's database, then measures opening it and receiving a
 * streamed answer in it, once undisturbed and once while keys are pressed. A first short turn
 * creates the session, and the remaining messages are inserted while the program is stopped. Frame
 * times and long tasks are collected inside the page and judged by the marks at the end.
 */
const { Database, TaskRoom } = await loadSources(`
  export { TaskRoom } from '@support/taskRoom';
  export { default as Database } from 'better-sqlite3';
`);

const TITLE = 'A long task';
const answer = longAnswer(57_000);
/**
 * 285 pieces of 200 characters make up the 57,000.
 */
const pieces = Array.from({ length: 285 }, (_, index) => answer.slice(index * 200, (index + 1) * 200));

const room = await TaskRoom.open();
const { workbench, model } = room;
await workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
model.play('Ready.');
const { id } = await room.ended(await room.start(TITLE));
// The program is stopped while the rows are written to its file directly, and reads them after the
// restart.
await workbench.stop();
const db = new Database(join(workbench.userData, 'crubelai.sqlite'));
const insert = db.prepare(
  `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
   VALUES (?, ?, ?, ?, '{"isFinal":true}', ?, ?)`,
);
// Numbers 1 and 2 are left to the turn played above. Odd ones become questions of 80 characters,
// even ones answers of 2,000.
for (let sequence = 3; sequence <= 879; sequence++) {
  const [type, length] = sequence % 2 ? ['user', 80] : ['assistant', 2000];
  insert.run(randomUUID(), id, type, answer.slice(0, length), Date.now(), sequence);
}
db.close();
await workbench.start();
await room.engineRuns();
const { page } = workbench;

const opening = await page.evaluate(async title => {
  // A timeout set in an animation frame runs after that frame had its chance to paint.
  const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  const findTask = () => [...document.querySelectorAll('nav *')].findLast(element => element.textContent === title);
  while (!findTask()) await frame();
  const started = performance.now();
  findTask().click();
  // A rendered formula shows that the answer's text has been formatted, not merely inserted.
  while (!document.querySelector('[data-conversation-scroller] .katex')) await frame();
  await frame();
  return performance.now() - started;
}, TITLE);

/** Runs something in the meantime; tells when each frame came, and how long tasks held the page up. */
async function watch(run) {
  await page.evaluate(() => {
    const watched = { times: [], blocked: 0 };
    const observer = new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) watched.blocked += duration;
    });
    // The browser reports tasks of more than 50 ms here, and each counts with its full duration.
    observer.observe({ type: 'longtask' });
    let request = requestAnimationFrame(function note(time) {
      watched.times.push(time);
      request = requestAnimationFrame(note);
    });
    window.endWatch = () => {
      observer.disconnect();
      cancelAnimationFrame(request);
      return watched;
    };
  });
  await run();
  return page.evaluate(() => window.endWatch());
}

async function answerArrives(meanwhile) {
  // The number of the coming request has to be taken before the prompt is sent.
  const asked = model.requests.length + 1;
  // With 25 ms after each of the 285 pieces, the answer takes at least 7 seconds.
  model.play(pieces.flatMap(text => [{ text, pieces: 1 }, { pause: 25 }]));
  await page.focus('textarea');
  await page.keyboard.type('Write it all down.');
  await page.keyboard.press('Enter');
  await model.requested(asked);
  const watched = await watch(meanwhile);
  await room.ended(id);
  return watched;
}

const FRAME = 1000 / 60;
const growing = await answerArrives(() => room.ended(id));
const seconds = (growing.times.at(-1) - growing.times[0]) / 1000;

const typing = await answerArrives(async () => {
  for (let key = 0; key < 60; key++) {
    await page.keyboard.press('a');
    await new Promise(resolve => setTimeout(resolve, 2 * FRAME));
  }
});
/**
 * 121 times enclose 120 gaps, about the two seconds in which the 60 keys are pressed.
 */
const times = typing.times.slice(0, 121);
/**
 * A gap of 50 ms spans three frames of 16.7 ms, so two were missed. The first time has no
 * predecessor and adds 0.
 */
const missed = times.reduce(
  (sum, time, index) => sum + (index && Math.round((time - times[index - 1]) / FRAME) - 1),
  0,
);

mark('opening a conversation of 879 messages', opening / 1000, { unit: 's', most: 2.6 });
mark('frames while 57 KB arrive', growing.times.length / seconds, { unit: 'a second', least: 56 });
mark('main thread blocked meanwhile', growing.blocked / 1000, { unit: 's', most: 0.87 });
mark('frames missed while typing meanwhile', missed, { unit: `of ${times.length - 1}`, most: 6 });
await room.close();
