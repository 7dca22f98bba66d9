/*
 * Takes one shared workbench through a clean restart and a hard kill, then opens a second one on a
 * screen of its own. The tests run in order and hand over a running program: the first starts
 * `workbench` again after its stop, and the second after its kill. Processes are counted through
 * /proc, which ties that part to Linux.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import { startScreen } from '@support/screen';
import { needPrograms } from '@support/system';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;

beforeAll(async () => {
  workbench = await startWorkbench();
});
afterAll(() => workbench.stop());

test('the program keeps its page over a restart, and ends with success', async () => {
  const { page } = workbench;
  const address = page.url();
  const version = await page.evaluate(() => window.desktopBridge.appInfo.getVersion());
  expect(version).toMatch(/^\d+\.\d+\.\d+$/);
  await page.evaluate(() => localStorage.setItem('kept', 'yes'));

  expect(await workbench.stop()).toBe(0);
  await workbench.start();
  // localStorage belongs to an origin, so another port after the restart would hide the stored
  // entry.
  expect(workbench.page.url()).toBe(address);
  expect(await workbench.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
});

/** Everything that was started with the user's data, the browser and the agent runtime too. */
function countProcesses(): number {
  const pids = fs.readdirSync('/proc').filter(name => /^\d+$/.test(name));
  return pids.filter(pid => {
    try {
      const [command, environment] = ['cmdline', 'environ'].map(file =>
        fs.readFileSync(`/proc/${pid}/${file}`, 'utf8'),
      );
      return `${command}${environment}`.includes(workbench.userData);
    } catch {
      // A process may end between the listing and the reading, or belong to someone else. Neither
      // counts.
      return false;
    }
  }).length;
}

test('a killed program takes everything with it, and starts again', async () => {
  await workbench.engineRuns();
  // Without this check, a count that finds nothing would make the zero below pass.
  expect(countProcesses()).toBeGreaterThan(2);
  await workbench.kill();
  await until(() => countProcesses() === 0, 'the end of all processes', 2000);
  await workbench.start();
  await workbench.engineRuns();
});

test('a window whose very first load is stopped by Escape gets its page all the same', async context => {
  needPrograms(context, 'Xvfb', 'xdotool');
  const { env, stop } = await startScreen();
  context.onTestFinished(stop);
  // At once: some 50 ms later the browser already knows the page.
  const press = 'until xdotool search --onlyvisible --class chrom windowfocus key Escape; do sleep 0.01; done';
  // The key presses must be under way before the window exists. 'exit' gives code and signal, so
  // `[0, null]` is a normal end.
  const pressed = once(spawn('sh', ['-c', press], { env: { ...process.env, ...env } }), 'exit');

  const onScreen = await startWorkbench({ env });
  context.onTestFinished(async () => void (await onScreen.stop()));
  expect(await pressed).toEqual([0, null]);
  await onScreen.page.waitForSelector('button');
});
