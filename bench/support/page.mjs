import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import puppeteer from 'puppeteer-core';
import { build, preview } from 'vite';
import { findBrowser } from './browser.mjs';

/** Builds a page of the bench as the window is built, and opens it in a browser without a screen. */
export async function openPage(folder, { width = 1200, height = 800, args = [] } = {}) {
  const outDir = mkdtempSync(join(tmpdir(), 'bench-page-'));
  const settings = {
    configFile: resolve('vite.config.ts'),
    root: resolve(folder),
    logLevel: 'error',
    build: { outDir, emptyOutDir: true },
  };
  await build(settings);
  const server = await preview({ ...settings, preview: { host: '127.0.0.1', port: 0 } });
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox', ...args],
    defaultViewport: { width, height },
  });
  const page = await browser.newPage();
  page.on('pageerror', error => console.error('Error in the page:', error));
  await page.goto(server.resolvedUrls.local[0]);
  return {
    page,
    async close() {
      await browser.close();
      await server.close();
      rmSync(outDir, { recursive: true });
    },
  };
}
