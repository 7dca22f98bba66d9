import { createHash, X509Certificate } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { Launcher } from 'chrome-launcher';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { startLoopbackServer } from '../loopbackServer';

export interface SystemBrowserOptions {
  /** Where its `xdg-open` is put, for the beginning of the search path. */
  folder: string;
  /** The proxy that leads to the services, and the certificate that they show. */
  proxy: string;
  certificate: string;
}

/** The browser that the system opens addresses in. It starts when it is first needed. */
export async function startSystemBrowser({ folder, proxy, certificate }: SystemBrowserOptions) {
  const opened: string[] = [];
  const events = new EventEmitter<{ opened: [address: string] }>();
  const listener = await startLoopbackServer(async (request, response) => {
    const address = await text(request);
    response.end();
    opened.push(address);
    events.emit('opened', address);
  });
  const script = `#!${process.execPath}\nfetch('${listener.url}', { method: 'POST', body: process.argv[2] });\n`;
  writeFileSync(path.join(folder, 'xdg-open'), script, { mode: 0o755 });

  const key = new X509Certificate(certificate).publicKey.export({ type: 'spki', format: 'der' });
  let browser: Promise<Browser> | undefined;
  const launch = (headless: boolean) =>
    puppeteer.launch({
      executablePath: process.env.CHROME_PATH ?? Launcher.getInstallations()[0]!,
      headless,
      defaultViewport: null,
      args: [
        '--no-sandbox',
        `--proxy-server=${proxy}`,
        `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`,
      ],
    });

  return {
    events,
    /** The next address that the program opens, or has opened meanwhile. */
    async nextOpenedAddress(): Promise<string> {
      while (!opened.length) await once(events, 'opened');
      return opened.shift()!;
    },
    /** Opens an address as the user's browser does. */
    async visit(address: string, { headless = true } = {}): Promise<Page> {
      browser ??= launch(headless);
      const page = await (await browser).newPage();
      await page.goto(address);
      return page;
    },
    async stop() {
      listener.stop();
      await (await browser)?.close();
    },
  };
}
