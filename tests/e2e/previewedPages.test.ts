/*
 * Shows a small site in a preview frame and checks both what its pages can load and what they
 * cannot reach. The setup writes the site to disk, and each test opens index.html through a
 * preview session of the bridge and then works inside the frame.
 */
import fs from 'node:fs';
import path from 'node:path';
import { until } from '@support/until';
import { startWorkbench, type Workbench } from '@support/workbench';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let workbench: Workbench;
let folder: string;

const FILES = {
  'index.html': `<link rel="stylesheet" href="css/main.css"><p>plain</p><a href="two.html">next</a>
    <script type="module" src="js/main.js"></script>`,
  'two.html': '<title>Second</title><link rel="stylesheet" href="css/main.css"><p>also styled</p>',
  'css/main.css': '@import "colours.css";',
  'css/colours.css': 'p { color: rgb(1, 2, 3) }',
  'js/main.js': 'import { word } from "./words.js"; document.querySelector("p").textContent = word;',
  'js/words.js': 'export const word = "from a module";',
};

beforeAll(async () => {
  workbench = await startWorkbench();
  // The space and the # test the encoding of the address: a bare # would start the fragment and
  // cut off the path.
  folder = path.join(workbench.userData, '../A site #1');
  for (const [name, content] of Object.entries(FILES)) {
    fs.mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    fs.writeFileSync(path.join(folder, name), content);
  }
});
afterAll(() => workbench.stop());

/** Shows a file of the site in a frame of the window, with the rights of a preview. */
async function openFrame(name: string): Promise<Frame> {
  const { page } = workbench;
  const url = await page.evaluate(
    async file => {
      const session = await window.desktopBridge.artifact.createPreviewSession(file);
      if (!session.success) throw new Error(session.error);
      const frame = Object.assign(document.createElement('iframe'), { src: session.url });
      // With allow-same-origin the frame keeps the origin of its address, so that origin must
      // differ from the window's to keep the two apart.
      frame.sandbox.value = 'allow-scripts allow-same-origin allow-forms allow-downloads allow-pointer-lock';
      document.body.append(frame);
      return session.url;
    },
    path.join(folder, name),
  );
  return until(() => page.frames().find(frame => frame.url() === url), 'the frame');
}

const colour = (frame: Frame) => frame.$eval('p', element => getComputedStyle(element).color);

test('a page brings its modules, what its styles import, and its other pages', async () => {
  const frame = await openFrame('index.html');
  await frame.waitForSelector('::-p-text(from a module)');
  expect(await colour(frame)).toBe('rgb(1, 2, 3)');
  await frame.$eval('a', link => link.click());
  await frame.waitForFunction(() => document.title === 'Second');
  // The title can be there before the imported styles, so the colour is polled.
  await until(async () => (await colour(frame)) === 'rgb(1, 2, 3)', 'the styles of the second page');
});

test('a page reaches neither the window nor the bridge', async () => {
  const frame = await openFrame('index.html');
  const reached = await frame.evaluate(() => {
    const attempts = [
      () => top!.document.title,
      () => (top as any).desktopBridge.store,
      () => {
        // The sandbox lacks allow-top-navigation, so this assignment is expected to throw.
        top!.location.href = 'http://127.0.0.1:9/';
      },
    ];
    // An attempt that does not throw counts as reached, so one open way already makes the result
    // 1.
    return attempts.filter(attempt => {
      try {
        attempt();
        return true;
      } catch {
        return false;
      }
    }).length;
  });
  expect(reached).toBe(0);
});
