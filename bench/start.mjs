// From the start of the built program to its loaded window, against a script that only opens the same browser.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { findBrowser } from './support/browser.mjs';
import { compare } from './support/compare.mjs';

/**
 * Times two scripts run by the same Node binary, each from its spawn until a given text appears on
 * its standard output. One is the built program, the other a generated script that opens a blank
 * page in the browser and prints `ready`. Both are pointed at data folders inside one temporary
 * directory, which goes at the end.
 */
const directory = mkdtempSync(join(tmpdir(), 'bench-start-'));
const env = { ...process.env, CRUBELAI_HEADLESS: '1', VORLO_CODE_USER_DATA_DIR: join(directory, 'data') };

const bare = join(directory, 'bare.mjs');
writeFileSync(
  bare,
  `import puppeteer from ${JSON.stringify(import.meta.resolve('puppeteer-core'))};
const browser = await puppeteer.launch({
  executablePath: ${JSON.stringify(findBrowser())},
  userDataDir: ${JSON.stringify(join(directory, 'profile'))},
  headless: true,
  pipe: true,
  args: ['--no-sandbox'],
});
const [page] = await browser.pages();
await page.goto('about:blank');
console.log('ready');
process.once('SIGTERM', () => browser.close());`,
);

async function timeUntil(sign, script) {
  const started = performance.now();
  const child = spawn(process.execPath, [script], { env, stdio: ['ignore', 'pipe', 'ignore'] });
  for await (const chunk of child.stdout) if (`${chunk}`.includes(sign)) break;
  const time = performance.now() - started;
  child.kill('SIGTERM');
  // Waiting for the exit keeps runs from overlapping on the same data folder. A child that has
  // already exited sends no second event, so waiting for it would hang.
  if (child.exitCode === null) await once(child, 'exit');
  return time;
}

await compare({
  name: 'start to loaded window',
  limit: 1.3,
  ours: () => timeUntil('STARTUP PERFORMANCE PROFILE', resolve('dist/main/index.js')),
  bare: () => timeUntil('ready', bare),
});
rmSync(directory, { recursive: true, force: true });
