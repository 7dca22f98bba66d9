import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freeProfile } from '@shell/browser/leftover';
import { createShell } from '@shell/index';
import type { Shell, ShellWindow, WindowOptions } from '@shell/types';
import { build } from 'esbuild';
import type { Browser, Page } from 'puppeteer-core';
import { connectToBrowser, findWindowPage, OPEN_TO_TESTS } from './browser';
import { until } from './until';

const PAGE = '<!doctype html><title>Test</title><body><p>Hello</p><input id="draft">';

/** A shell with a tiny page, driven by the test in place of a main process. */
export interface TestShell {
  shell: Shell;
  userData: string;
  /** Opens a window and answers when its page can talk to the shell. */
  open(options?: Partial<WindowOptions>): Promise<ShellWindow>;
  /** The window's page as its user has it. */
  look(): Promise<Page>;
  close(): Promise<void>;
}

export async function startTestShell(html = PAGE, browserArguments: string[] = []): Promise<TestShell> {
  process.env.CRUBELAI_HEADLESS = '1';
  process.env.CRUBELAI_BROWSER_ARGS = JSON.stringify([...JSON.parse(OPEN_TO_TESTS), ...browserArguments]);
  const folder = mkdtempSync(join(tmpdir(), 'shell-'));
  writeFileSync(join(folder, 'index.html'), html);
  const scripts = await buildPageScripts(folder);
  const shell = createShell({
    id: 'test-shell',
    name: 'Test shell',
    version: '1.2.3',
    root: folder,
    windowRoot: folder,
    ...scripts,
    proxyFileScript: '',
    language: () => 'en',
  });
  const userData = join(folder, 'user data');
  shell.app.setUserData(userData);
  if (!(await shell.app.lock())) throw new Error('A fresh user data directory is taken.');
  let browser: Browser | undefined;

  return {
    shell,
    userData,
    async open(options = {}) {
      const window = shell.windows.create({
        bounds: { x: 40, y: 30, width: 1000, height: 700 },
        title: 'Test',
        background: '#0F1117',
        bridge: true,
        ...options,
      });
      await new Promise<void>(loaded => window.page.on('loaded', loaded));
      return window;
    },
    async look() {
      if (!browser?.connected) browser = await connectToBrowser(userData);
      return findWindowPage(browser);
    },
    async close() {
      await browser?.disconnect();
      await Promise.all(shell.windows.all().map(window => window.destroy()));
      // The browser ends after its last window, and would write into the folder again.
      const profiles = readdirSync(join(userData, 'shell')).map(name => join(userData, 'shell', name));
      await Promise.all(profiles.map(freeProfile));
      await removeFolder(folder);
    },
  };
}

/** A browser that ends writes until its last moment. */
export async function removeFolder(folder: string): Promise<void> {
  const remove = () =>
    rm(folder, { recursive: true, force: true }).then(
      () => true,
      () => false,
    );
  await until(remove, `${folder} to be free`);
}

/** Builds what the shell puts into pages: its own half of the bridge as the global `link`, and the script of the frames. */
export async function buildPageScripts(folder: string): Promise<{ bridgeScript: string; frameScript: string }> {
  const scripts = { bridgeScript: join(folder, 'bridge.js'), frameScript: join(folder, 'frame.js') };
  const contents = "import { connect } from '@shell/page'; globalThis.link = connect();";
  await build({
    stdin: { contents, resolveDir: process.cwd() },
    bundle: true,
    format: 'iife',
    outfile: scripts.bridgeScript,
  });
  await build({ entryPoints: ['src/shell/page/frame.ts'], bundle: true, format: 'iife', outfile: scripts.frameScript });
  return scripts;
}
