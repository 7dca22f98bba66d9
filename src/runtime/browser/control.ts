import { createServer, type IncomingMessage, type Server } from 'node:http';
import { errorText } from '@shared/errorText';
import { log, withoutSecrets } from '../log';
import type { AgentBrowser } from './AgentBrowser';

const PROFILE = 'openclaw';
/** Tabs that the workbench opens belong to no session. */
const OF_WORKBENCH = 'workbench';
const MAX_BODY_CHARS = 10_000;

type Route = (browser: AgentBrowser, body: { url?: unknown }) => Promise<object>;

/**
 * Keys are the method, a space and the exact path, so `GET /status?profile=openclaw` finds its
 * route but `GET /status/` gets a 404.
 */
const ROUTES: Record<string, Route> = {
  'GET /profiles': async browser => ({ profiles: [{ name: PROFILE, running: browser.isRunning }] }),
  'GET /': browser => browser.status(),
  'GET /status': browser => browser.status(),
  async 'POST /start'(browser) {
    await browser.start();
    return browser.status();
  },
  async 'POST /tabs/open'(browser, { url }) {
    const address = String(url);
    // A missing `url` has become the text "undefined" here, which doesn't parse and so ends in the
    // same error as a `file:` address.
    if (!URL.canParse(address) || !/^https?:$/.test(new URL(address).protocol)) throw new Error('Only web addresses.');
    const { id, page } = await browser.openTab(OF_WORKBENCH);
    await page.goto(address, { timeout: 15_000 });
    return { tab: id, title: await page.title(), url: page.url() };
  },
  async 'POST /reset-profile'(browser) {
    await browser.reset();
    return {};
  },
};

/** Lets the workbench look after the agent's browser. */
export function openBrowserControl(port: number, isToken: (given: unknown) => boolean, browser: AgentBrowser): Server {
  const server = createServer(async (request, response) => {
    const [status, answer] = isToken(bearerOf(request)) ? await answerTo(request, browser) : [401, 'unauthorized'];
    response.writeHead(status, { 'content-type': 'application/json' });
    response.end(JSON.stringify(typeof answer === 'string' ? { error: answer } : answer));
  });
  // A port in use is reported through this event, not by an exception from `listen`; with no
  // listener, Node would throw it as uncaught.
  server.on('error', error => log('gateway', `port ${port} is not available: ${errorText(error)}`));
  server.listen(port, '127.0.0.1');
  return server;
}

const bearerOf = ({ headers }: IncomingMessage) => /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1];

async function answerTo(request: IncomingMessage, browser: AgentBrowser): Promise<[number, object | string]> {
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost');
  const profile = searchParams.get('profile') ?? PROFILE;
  if (profile !== PROFILE) return [404, `There is no profile "${profile}".`];
  const name = `${request.method} ${pathname}`;
  if (!Object.hasOwn(ROUTES, name)) return [404, 'not found'];
  try {
    let text = '';
    for await (const chunk of request) {
      text += chunk;
      // Checked while reading, so a long body is not collected to its end first.
      if (text.length > MAX_BODY_CHARS) return [500, 'The request is too long.'];
    }
    // An empty body counts as `{}`, so requests without one work; malformed JSON ends in the
    // `catch` as a 500.
    return [200, await ROUTES[name]!(browser, text ? JSON.parse(text) : {})];
  } catch (error) {
    return [500, withoutSecrets(errorText(error))];
  }
}
