// From the navigation to a composer that takes text, the engine running; against a page of the same server that only
// mounts React and one text area.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import { compare } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

/**
 * Sets up a configured workbench, waits for its engine, and then navigates the same browser page
 * in turn to the program and to a minimal page built here. A script injected into each new
 * document notes when an enabled text area has been painted, and usableAfter reads that time back.
 */
const { startWorkbench, until } = await loadSources(`
  export { startWorkbench } from '@support/workbench';
  export { until } from '@support/until';
`);

const workbench = await startWorkbench();
const { page } = workbench;
await page.evaluate(async () => {
  await window.desktopBridge.store.set('privacy_agreed', true);
  const models = [{ id: 'model', name: 'Model' }];
  const provider = { enabled: true, apiKey: 'key', baseUrl: 'http://127.0.0.1:9', apiFormat: 'openai', models };
  const model = { defaultModel: 'model', defaultModelProvider: 'openai' };
  await window.desktopBridge.store.set('app_config', { language: 'en', model, providers: { openai: provider } });
});
const isRunning = async () => (await window.desktopBridge.openclaw.engine.getStatus()).status.phase === 'running';
await until(() => page.evaluate(isRunning), 'the engine', 30_000);

/** Beside the window's own files, so that the same server hands it out. */
const folder = resolve('dist/window/bare');
mkdirSync(folder, { recursive: true });
// The folder lies within the build output, so it is removed even if a comparison throws. An exit
// handler cannot wait, hence the synchronous call.
process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
writeFileSync(join(folder, 'index.html'), '<!doctype html><main></main><script type="module" src="page.js"></script>');
// The source comes from a string, so resolveDir tells esbuild where to look for React. The define
// selects React's production build, without which the baseline would be slower.
await build({
  stdin: {
    contents: `import { createElement } from 'react';
      import { createRoot } from 'react-dom/client';
      createRoot(document.querySelector('main')).render(createElement('textarea'));`,
    resolveDir: process.cwd(),
  },
  outfile: join(folder, 'page.js'),
  bundle: true,
  minify: true,
  format: 'esm',
  define: { 'process.env.NODE_ENV': '"production"' },
});

/**
 * This runs inside the page and can use nothing from this module. It looks once per frame; when
 * the text area is there, the timeout puts the reading after the paint.
 */
function noteWhenUsable() {
  const look = () => {
    const isThere = document.querySelector('textarea:not(:disabled)');
    requestAnimationFrame(isThere ? () => setTimeout(() => (window.usableAfter = performance.now())) : look);
  };
  look();
}
// It has to be registered before the first measured navigation, since it applies to documents
// loaded from then on.
await page.evaluateOnNewDocument(noteWhenUsable);

/** Milliseconds since the page's own navigation began. */
async function usableAfter(url) {
  await page.goto(url);
  return (await page.waitForFunction(() => window.usableAfter)).jsonValue();
}

/**
 * The address is taken now, as page.url() changes with the navigations below.
 */
const own = page.url();
const bare = new URL('/bare/index.html', own).href;
await compare({
  name: 'navigation to a usable composer',
  limit: 3,
  rounds: 15,
  ours: () => usableAfter(own),
  bare: () => usableAfter(bare),
});
await workbench.stop();
