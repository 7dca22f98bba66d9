/*
 * Tests the fetching of web pages from the address rules up to the finished tool. Address checks
 * and the conversion to Markdown are called directly; the rest runs `web_fetch` in a tool run
 * against local servers. As the tool refuses local addresses, those servers are reached through a
 * local proxy that is set in `http_proxy` and leads invented names such as site.test to them. The
 * environment is therefore shared state: it is stubbed before the tool is called and restored
 * afterwards.
 */
import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { startSocksProxy } from '@support/socksProxy';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { guardedLookup, publicAddresses } from './addresses';
import { pageText } from './pageText';

describe('addresses', () => {
  test.each([
    ['8.8.8.8', true],
    ['127.0.0.1', false],
    ['10.1.2.3', false],
    ['172.31.0.1', false],
    ['192.168.1.1', false],
    ['169.254.169.254', false],
    ['198.18.0.5', false],
    ['0.0.0.0', false],
    ['::1', false],
    ['::ffff:127.0.0.1', false],
    ['::ffff:8.8.8.8', true],
    ['fd00::1', false],
    ['fe80::1', false],
    ['2606:4700::1', true],
  ])('%s is public: %s', (address, expected) => {
    expect(publicAddresses()(address)).toBe(expected);
  });

  test('lets the benchmark range through only when asked', () => {
    expect(publicAddresses({ allowBenchmarkRange: true })('198.18.0.5')).toBe(true);
  });

  test('refuses a name that leads to this machine', async () => {
    const answer = await new Promise(resolve => {
      // Resolves with the message alone, so a lookup that wrongly succeeds gives undefined and
      // fails the expectation instead of hanging.
      guardedLookup(publicAddresses())('localhost', { all: true }, error => resolve(error?.message));
    });
    expect(answer).toContain('not on the open internet');
  });
});

test('writes a page as text', () => {
  // The cells are left unclosed on purpose, for the parser to complete. The blank lines inside the
  // code must survive, while the paragraph inside a list item must not add any.
  const html = `<title> A  page </title><body><nav><a href="/">Home</a></nav><main><h2>Install</h2>
    <p>Run <code>npm i</code> and <a href="next?a=1">go on</a>.</p><ul><li>one</li><li><p>two</p></li></ul>
    <pre><code>if (a) {\n\n\n  b();\n}</code></pre><table><tr><th>x<th>y<tr><td>1<td>2</table>
    <script>alert(1)</script>${'<p>More words to make it long.</p>'.repeat(8)}</main><footer>imprint</footer>`;
  // The eight filler sentences have 27 characters each, 216 in all. That alone passes the 200 that
  // `pageText` asks of a main part, so the navigation and the footer stay out.
  const { title, text } = pageText(html, 'https://a.test/docs/', { mainOnly: true });
  expect(title).toBe('A page');
  // Cuts off the filler, which is only there for the length.
  expect(text.replace(/(\n\nMore words to make it long\.)+$/, '')).toBe(
    [
      '## Install\n\nRun `npm i` and [go on](https://a.test/docs/next?a=1).\n\n- one\n- two',
      '```\nif (a) {\n\n\n  b();\n}\n```',
      'x | y\n1 | 2',
    ].join('\n\n'),
  );
  // With `mainOnly` off, the text begins with the navigation and ends with the footer.
  expect(pageText(html, 'https://a.test/', { mainOnly: false }).text).toMatch(
    /^\[Home\]\(https:\/\/a\.test\/\)[\s\S]*imprint$/,
  );
});

test('is soon done with a page that is nothing but blanks', () => {
  // Each element contributes one blank from its own text node, so `squeeze` can't merge them and
  // `tidy` gets a run of 200,000. A pattern that starts over at each blank of the run would need
  // quadratic time and exceed the test's time limit.
  const html = `<p>a${'<b> </b>'.repeat(200_000)}b`;
  expect(pageText(html, 'https://a.test/', { mainOnly: true }).text).toBe('a b');
});

test.each([
  ['socks5', 'It is here.'],
  ['socks4', /SOCKS 4/],
])('web_fetch, with a proxy of the kind %s', async (kind, expected) => {
  const site = createServer((_, response) => response.setHeader('content-type', 'text/plain').end('It is here.'));
  await once(site.listen(0, '127.0.0.1'), 'listening');
  const proxy = await startSocksProxy((site.address() as AddressInfo).port);
  // Only the scheme changes; the server behind the address is the same for both kinds.
  vi.stubEnv('http_proxy', proxy.url.replace('socks5', kind));
  const run = await startToolRun();
  const { text } = await run.call('web_fetch', { url: 'http://site.test/' });
  // `asked` must hold the name, not an address: site.test doesn't exist, so it is left to the
  // proxy to resolve it.
  if (typeof expected === 'string') expect([text, proxy.asked]).toEqual([expected, ['site.test']]);
  else expect(text).toMatch(expected);
  await run.end();
  vi.unstubAllEnvs();
  // `close` alone would leave connections that are kept alive open, and with them the server.
  site.closeAllConnections();
  site.close();
  proxy.server.close();
});

describe('web_fetch, through a proxy that leads every name to one server', () => {
  let site: Server;
  let proxy: Server;
  let run: ToolRunInTest;
  const pages: Record<string, RequestListener> = {
    '/page': (_, response) => response.setHeader('content-type', 'text/html').end('<title>T</title><p>Hello'),
    '/moved': (_, response) => response.writeHead(302, { location: '/page' }).end(),
    '/trap': (_, response) => response.writeHead(302, { location: 'http://127.0.0.1:1/' }).end(),
    '/circle': (_, response) => response.writeHead(302, { location: '/circle' }).end(),
    '/latin': (_, response) =>
      response.setHeader('content-type', 'text/plain; charset=iso-8859-1').end(Buffer.from('grün', 'latin1')),
    '/long': (_, response) => response.setHeader('content-type', 'text/plain').end('x'.repeat(1_000)),
    '/flood': (_, response) => {
      response.setHeader('content-type', 'text/plain');
      // Writes until the buffer is full and goes on at each drain. The answer has no end of its
      // own, so the test can pass only if the reader stops at its byte limit and drops the
      // connection.
      const flood = () => {
        while (!response.destroyed && response.write('x'.repeat(65_536)));
      };
      response.on('drain', flood);
      flood();
    },
    '/film': (_, response) => response.setHeader('content-type', 'video/mp4').end('x'),
    '/gone': (_, response) => response.writeHead(410, { 'content-type': 'text/plain' }).end('it is gone'),
    '/silent': () => {},
  };
  const listen = async (server: Server) => {
    await once(server.listen(0, '127.0.0.1'), 'listening');
    return (server.address() as AddressInfo).port;
  };

  beforeAll(async () => {
    site = createServer((request, response) => pages[request.url!]!(request, response));
    const sitePort = await listen(site);
    // Ignores which host the CONNECT request names and always tunnels to `site`. A name thus works
    // without DNS, and a refusal of localhost must come from the tool, since the proxy would have
    // let it through.
    proxy = createServer().on('connect', (_request, socket) => {
      const target = connect(sitePort, '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
      socket.pipe(target).pipe(socket);
      // An error event without a listener would end the test process. If one side breaks, both are
      // destroyed, so that no half of a tunnel is left behind.
      for (const end of [socket, target]) end.on('error', () => [socket, target].map(each => each.destroy()));
    });
    vi.stubEnv('http_proxy', `http://127.0.0.1:${await listen(proxy)}`);
  });
  afterAll(() => {
    vi.unstubAllEnvs();
    site.closeAllConnections();
    site.close();
    proxy.close();
  });
  beforeEach(async () => {
    // A small limit makes the cut visible: of the 1,000 characters of /long, 100 are shown and 900
    // reported as left out.
    run = await startToolRun({ config: { tools: { web: { fetch: { maxChars: 100 } } } } });
  });
  afterEach(() => run.end());

  // For /flood the number left out depends on how the chunks arrive, so only the form of the text
  // is checked.
  test.each([
    ['http://site.test/page', 'T\nhttp://site.test/page\n\nHello'],
    ['http://site.test/moved', 'T\nhttp://site.test/page\n\nHello'],
    ['http://site.test/latin', 'grün'],
    ['http://site.test/long', `${'x'.repeat(100)}\n[900 more characters left out]`],
    ['http://site.test/flood', /^x{100}\n\[\d+ more/],
  ])('reads %s', async (url, text) => {
    const result = await run.call('web_fetch', { url });
    if (typeof text === 'string') expect(result.text).toBe(text);
    else expect(result.text).toMatch(text);
    expect(result.isError).toBeUndefined();
  });

  test.each([
    ['http://site.test/trap', 'Fetching failed: 127.0.0.1 is not on the open internet'],
    ['http://site.test/circle', 'More than 5 redirects'],
    ['http://site.test/film', 'video/mp4, not text'],
    ['http://site.test/gone', '410 Gone\nit is gone'],
    ['http://localhost/page', 'not on the open internet'],
    ['http://0x7f.1/page', 'not on the open internet'],
    ['http://[::1]/page', 'not on the open internet'],
    ['file:///etc/passwd', 'Only http and https'],
  ])('refuses %s', async (url, says) => {
    const result = await run.call('web_fetch', { url });
    expect(result.text).toContain(says);
    expect(result.isError).toBe(true);
  });

  test('gives up a site that says nothing', async () => {
    // Needs its own run, because the one from `beforeEach` has no short time limit and would wait
    // for the default of 30 s.
    const impatient = await startToolRun({ config: { tools: { web: { fetch: { timeoutSeconds: 1 } } } } });
    const result = await impatient.call('web_fetch', { url: 'http://site.test/silent' });
    expect(result).toMatchObject({ text: 'No complete answer within 1 s.', isError: true });
    await impatient.end();
  });
});
