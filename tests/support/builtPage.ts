/*
 * Builds a folder's `page.tsx` with Vite, serves the result at a free local port and opens it in a
 * headless browser. The two openers at the end add a wait for a global of their page, so that a
 * test can use it at once. Browser, server and build folder last until the caller uses `close()`.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { Launcher } from 'chrome-launcher';
import puppeteer, { type Page } from 'puppeteer-core';
import { build, type InlineConfig, type Plugin, preview } from 'vite';

/** All these pages are empty until their script runs. */
const HTML = `<!doctype html>
<html lang="en" class="light">
  <head>
    <meta charset="utf-8" />
    <script type="module" src="./page.tsx"></script>
  </head>
  <body>
    <div id="root"></div>
  </body>
</html>
`;

/**
 * The folder needs no index.html. This plugin claims the id before Vite looks for the file, and
 * answers with the markup above, whose `./page.tsx` is then found beside that id.
 */
const emptyPage: Plugin = {
  name: 'empty-page',
  enforce: 'pre',
  resolveId: id => (id.endsWith('index.html') ? id : null),
  load: id => (id.endsWith('index.html') ? HTML : null),
};

interface BuiltPage {
  page: Page;
  close(): Promise<void>;
}

/** A page that shows parts of the window, built as the window is, in a browser without a screen. */
export async function openBuiltPage(folder: string, args: string[] = []): Promise<BuiltPage> {
  const outDir = mkdtempSync(join(tmpdir(), 'page-'));
  const settings = {
    configFile: resolve('vite.config.ts'),
    root: resolve(folder),
    logLevel: 'error',
    plugins: [emptyPage],
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: join(resolve(folder), 'index.html') } },
  } satisfies InlineConfig;
  await build(settings);
  // Takes the settings of the build, so it serves the very folder that was just written.
  const server = await preview({ ...settings, preview: { host: '127.0.0.1', port: 0 } });
  const browser = await puppeteer.launch({
    executablePath: process.env.CHROME_PATH ?? Launcher.getInstallations()[0],
    args: ['--no-sandbox', ...args],
    defaultViewport: { width: 1000, height: 700 },
  });
  const page = await browser.newPage();
  page.on('pageerror', error => console.error('Error in the page:', error));
  await page.goto(server.resolvedUrls!.local[0]!);
  return {
    page,
    async close() {
      // The folder goes last, as the server reads from it.
      await browser.close();
      await server.close();
      rmSync(outDir, { recursive: true });
    },
  };
}

export async function openConversationPage(args?: string[]): Promise<BuiltPage> {
  const built = await openBuiltPage('tests/support/conversationPage', args);
  // The navigation can be over before the global is there.
  await built.page.waitForFunction(() => 'conversation' in window);
  return built;
}

export async function openPreviewPage(args?: string[]): Promise<BuiltPage> {
  const built = await openBuiltPage('tests/support/previewPage', args);
  await built.page.waitForFunction(() => 'previews' in window);
  return built;
}
