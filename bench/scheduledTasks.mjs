// Opening the page of 200 scheduled tasks, from the click in the sidebar until it is painted; against 10.
import { compare } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

/**
 * Two rooms are filled with 200 and 10 tasks through the page's own bridge, and `compare` then
 * times the same click in both by turns. A run reloads the page, waits for the sidebar, and
 * returns milliseconds measured inside the page, so the reload is not in the figure. The limit of
 * 1.5 bounds how much twenty times the tasks may slow the opening.
 */
const { TaskRoom } = await loadSources("export { TaskRoom } from '@support/taskRoom';");

async function roomWith(count) {
  const room = await TaskRoom.open();
  const { page } = room.workbench;
  await page.evaluate(async amount => {
    await window.desktopBridge.store.set('privacy_agreed', true);
    for (let index = 0; index < amount; index++) {
      await window.desktopBridge.scheduledTasks.create({
        name: `Task ${index}`,
        description: '',
        enabled: true,
        schedule: { kind: 'cron', expr: `${index % 60} 9 * * *` },
        sessionTarget: 'isolated',
        wakeMode: 'now',
        payload: { kind: 'agentTurn', message: 'Go.' },
      });
    }
  }, count);
  return room;
}

/** Milliseconds in the page, which begins anew each time. */
const open =
  ({ workbench: { page } }) =>
  async () => {
    await page.reload();
    await page.waitForFunction(() => document.querySelector('nav')?.textContent.includes('Default agent'));
    return page.evaluate(async () => {
      const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
      // Lets work left over from the reload end before the clock starts.
      await new Promise(resolve => setTimeout(resolve, 1_500));
      const started = performance.now();
      [...document.querySelectorAll('button')].find(button => button.textContent === 'Scheduled tasks').click();
      while (!document.querySelector('li h3')) await frame();
      // The heading is in the document before it is on the screen, so one more frame is waited
      // for.
      await frame();
      return performance.now() - started;
    });
  };

const many = await roomWith(200);
const few = await roomWith(10);
await compare({
  name: 'opening the page of 200 tasks, of 10',
  limit: 1.5,
  rounds: 9,
  ours: open(many),
  bare: open(few),
});
await Promise.all([many.close(), few.close()]);
