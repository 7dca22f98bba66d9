// Opening a task of 10,000 messages, from the click in the sidebar until its end is painted, and jumping to its
// beginning; against opening a task that has only the last 30 of them.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { compare } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

/**
 * Fills the program's database with a long and a short task, then measures in the page how long
 * opening each takes and how long a jump back in the long one takes. Each round goes through the
 * new-task view first, so that no conversation is on screen when the clock starts. Marker texts in
 * the messages tell when the wanted part has arrived.
 */
const { CoworkStore, startWorkbench, Database } = await loadSources(`
  export { CoworkStore } from '@main/cowork';
  export { startWorkbench } from '@support/workbench';
  export { default as Database } from 'better-sqlite3';
`);

const workbench = await startWorkbench();
await workbench.page.evaluate(async () => {
  await window.desktopBridge.store.set('privacy_agreed', true);
  const provider = { enabled: true, apiKey: 'key', baseUrl: 'http://127.0.0.1:9', apiFormat: 'openai', models: [] };
  await window.desktopBridge.store.set('app_config', { language: 'en', providers: { openai: provider } });
});
// The first start creates the database file and stores the settings. The program is then stopped
// so that fill can write to the file alone.
await workbench.stop();
fill(join(workbench.userData, 'crubelai.sqlite'));
await workbench.start();

function fill(file) {
  const db = new Database(file);
  const store = new CoworkStore(db);
  const insert = db.prepare(
    `INSERT INTO cowork_messages (id, session_id, type, content, metadata, created_at, sequence)
     VALUES (?, ?, ?, ?, '{"isFinal":true}', ?, ?)`,
  );
  const answer = 'It is **done**, see `src/main.ts`.\n\n- one thing\n- another thing\n\n'.repeat(6);
  for (const [title, count] of [
    ['Long task', 10_000],
    ['Short task', 30],
  ]) {
    const { id } = store.createSession(title, '/tmp');
    // One transaction for all rows spares a commit for each of the 10,000 inserts.
    db.transaction(() => {
      for (let sequence = 1; sequence <= count; sequence++) {
        const isQuestion = sequence % 2 === 1;
        // Only the last message carries this marker, so open can recognize the end of the
        // conversation by it.
        const end = sequence === count ? `The end of: ${title}` : '';
        const start = `Question ${sequence} `;
        insert.run(randomUUID(), id, isQuestion ? 'user' : 'assistant', start + answer + end, Date.now(), sequence);
      }
    })();
  }
  db.close();
}

/** Milliseconds in the page. */
const open = title => async () => {
  await workbench.page.evaluate(() => {
    [...document.querySelectorAll('button')].find(button => button.textContent.includes('New task')).click();
  });
  // Until the old conversation is gone, its text could satisfy the wait below at once.
  await workbench.page.waitForFunction(() => !document.querySelector('[data-conversation-scroller]'));
  return workbench.page.evaluate(async title => {
    // Nested elements can have the same text. The last one in document order is the innermost of
    // such a nest.
    const entry = [...document.querySelectorAll('nav *')].findLast(element => element.textContent === title);
    const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const started = performance.now();
    entry.click();
    while (!document.querySelector('[data-conversation-scroller]')?.textContent.includes(`The end of: ${title}`)) {
      await frame();
    }
    // The text is in the document by now; one more frame lets it be painted.
    await frame();
    return performance.now() - started;
  }, title);
};

await workbench.page.waitForFunction(() => document.querySelector('nav')?.textContent.includes('Long task'));
await compare({
  name: 'opening a task of 10,000 messages, of 30',
  limit: 1.1,
  rounds: 21,
  ours: open('Long task'),
  bare: open('Short task'),
});

/** Milliseconds from the click on a line near the beginning until its turn is painted. */
async function jump() {
  // Each jump starts from the end of the freshly opened task, and this opening is not part of its
  // time.
  await open('Long task')();
  return workbench.page.evaluate(async () => {
    const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const find = selector => document.querySelector(selector);
    while (!find('[role="toolbar"]')) await frame();
    find('[role="toolbar"]').scrollTop = 12 * 500;
    while (!find('[data-line="500"]')) await frame();
    // The page gets time to settle from the scrolling before the clock starts.
    await new Promise(resolve => setTimeout(resolve, 300));
    const started = performance.now();
    find('[data-line="500"]').click();
    while (!document.querySelector('[data-conversation-scroller]').textContent.includes('Question 1001 '))
      await frame();
    await frame();
    return performance.now() - started;
  });
}

await compare({
  name: 'a jump back over 9,000 messages, opening a task of 30',
  limit: 1.5,
  rounds: 21,
  ours: jump,
  bare: open('Short task'),
});
await workbench.stop();
