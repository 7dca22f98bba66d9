// What the agent's browser adds to opening a page and reading it.
import { createServer } from 'node:http';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser } from './support/browser.mjs';
import { compare, timed } from './support/compare.mjs';
import { loadSources, temporaryFolder } from './support/sources.mjs';

const ROWS = 500;

/**
 * Builds a page of 500 rows with a button each, from `Item 0` to `Item 499`, so that reading the
 * page is real work and not just loading it.
 */
const site = createServer((_request, response) => {
  const rows = Array.from({ length: ROWS }, (_, row) => `<li>Item ${row} <button>Buy ${row}</button></li>`).join('');
  response.writeHead(200, { 'Content-Type': 'text/html' }).end(`<title>Shop</title><h1>Shop</h1><ul>${rows}</ul>`);
});
await new Promise(resolve => site.listen(0, '127.0.0.1', resolve));
const url = `http://127.0.0.1:${site.address().port}/`;

const { AgentBrowser, createBrowserTool } = await loadSources(`
  export { AgentBrowser } from '@runtime/browser/AgentBrowser';
  export { createBrowserTool } from '@runtime/browser/tool';
`);
const folder = temporaryFolder();
const context = { sessionKey: 's', stopped: new AbortController().signal };
const plain = await chromium.launchPersistentContext(join(folder, 'plain'), {
  executablePath: findBrowser(),
  headless: true,
});

/**
 * The site is on the loopback address, which is a private one. The strict rules forbid private
 * networks, so they have to name that host for the page to open.
 */
const rules = {
  open: {},
  strict: { dangerouslyAllowPrivateNetwork: false, allowedHostnames: ['127.0.0.1'] },
};
for (const [name, ssrfPolicy] of Object.entries(rules)) {
  // A browser and a folder for each set of rules, so that neither profile nor policy carries over
  // from `open` to `strict`.
  const browser = new AgentBrowser(join(folder, name));
  browser.follow({ headless: true, ssrfPolicy });
  const tool = createBrowserTool(browser);
  await compare({
    name: `the agent opens a page, ${name} rules`,
    limit: 2,
    async ours() {
      // Just the opening is timed. The tab is closed afterwards, so each round starts without the
      // page of the one before.
      const time = await timed(() => tool.run({ action: 'open', url }, context));
      await tool.run({ action: 'close' }, context);
      return time;
    },
    async bare() {
      const page = await plain.newPage();
      // The plain counterpart of one `open`: goto waits for the load event, then the snapshot
      // reads the accessibility tree. Creating and closing the page stay outside the clock.
      const time = await timed(async () => {
        await page.goto(url);
        await page.ariaSnapshot({ mode: 'ai' });
      });
      await page.close();
      return time;
    },
  });
  await browser.close();
}
await plain.close();
site.close();
process.exit();
