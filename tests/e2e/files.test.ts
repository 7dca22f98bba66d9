/*
 * Drives one workbench from outside: Node writes files, then the page tries to reach them through
 * an image, through fetch and through window.desktopBridge. The three tests share that workbench,
 * and their files lie one level above its user data. The last test hands addresses to the bridge
 * and expects refusals.
 */
import fs from 'node:fs';
import path from 'node:path';
import { startWorkbench, type Workbench } from '@support/workbench';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;
const file = (name: string) => path.join(workbench.userData, '..', name);

beforeAll(async () => {
  workbench = await startWorkbench();
});
afterAll(() => workbench.stop());

test('the page shows a picture of the disk, but cannot read it', async () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="37" height="21"/>';
  fs.writeFileSync(file('a picture.svg'), picture);
  const url = `localfile://${encodeURI(file('a picture.svg'))}`;
  const width = await workbench.page.evaluate(async src => {
    // decode() rejects when the picture cannot be loaded, so a blocked address fails the test
    // here.
    const image = Object.assign(new Image(), { src });
    await image.decode();
    return image.naturalWidth;
  }, url);
  expect(width).toBe(37);
  const read = await workbench.page.evaluate(
    src =>
      fetch(src)
        .then(answer => answer.text())
        .catch(() => 'refused'),
    url,
  );
  expect(read).toBe('refused');
});

test('the page hears of a file that changes, and reads it through the bridge', async () => {
  fs.writeFileSync(file('notes.md'), 'one');
  const watch = await workbench.page.evaluateHandle(async filePath => {
    const changed = new Promise(resolve => window.desktopBridge.artifact.onFileChanged(resolve));
    window.desktopBridge.artifact.watchFile(filePath);
    // watchFile is not awaited, but this read is, so the function returns after a round trip over
    // the bridge that began later than the watch request.
    await window.desktopBridge.dialog.readTextFile(filePath);
    // The promise travels inside an object because evaluateHandle would wait for a bare one, and
    // the change it waits for is written after this call returns.
    return { changed };
  }, file('notes.md'));
  fs.writeFileSync(file('notes.md'), 'two');
  expect(await watch.evaluate(({ changed }) => changed)).toEqual({ filePath: file('notes.md') });
  const read = await workbench.page.evaluate(
    filePath => window.desktopBridge.dialog.readTextFile(filePath),
    file('notes.md'),
  );
  expect(read).toMatchObject({ success: true, content: 'two', truncated: false });
});

test('addresses that could start programs are not opened', async () => {
  const answers = await workbench.page.evaluate(() =>
    Promise.all(
      ['file:///etc/passwd', 'vudizizad://x', '--help'].map(url => window.desktopBridge.shell.openExternal(url)),
    ),
  );
  expect(answers.map(answer => answer.success)).toEqual([false, false, false]);
});
