import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { Launcher } from 'chrome-launcher';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import type { Workbench } from './workbench';

/** For the program's environment. Its links then open nowhere, and the test takes them to a browser of its own. */
export function withoutOpeningLinks(): Record<string, string> {
  const folder = mkdtempSync(join(tmpdir(), 'no-links-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  const opener = join(folder, 'xdg-open');
  writeFileSync(opener, '#!/bin/sh\n');
  chmodSync(opener, 0o755);
  return { PATH: `${folder}${delimiter}${process.env.PATH}` };
}

/** Opens the web console, and returns a link that pairs one browser. */
export async function openWebConsole({ page }: Workbench): Promise<string> {
  const answer = await page.evaluate(() => window.desktopBridge.webConsole.open());
  if (!answer.success) throw new Error(answer.error);
  return answer.url;
}

/** The user's own browser, with a page that was opened by a link of the console. */
export async function pairBrowser(workbench: Workbench): Promise<{ browser: Browser; page: Page }> {
  const browser = await puppeteer.launch({
    executablePath: process.env.CHROME_PATH ?? Launcher.getInstallations()[0],
    args: ['--no-sandbox'],
    defaultViewport: { width: 1000, height: 700 },
  });
  const page = await browser.newPage();
  page.on('pageerror', error => console.error('Error in the page:', error));
  await page.goto(await openWebConsole(workbench));
  return { browser, page };
}
