import { execFileSync } from 'node:child_process';
import { resolve } from 'node:path';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Proxies } from '../proxies';

const THREAD = 'dist/proxyFile.cjs';
beforeAll(() => void execFileSync(process.execPath, ['scripts/build.mjs', 'proxyFile'], { stdio: 'ignore' }));

/** A system whose proxy file is this script. */
async function startOffice(script: string) {
  const office = await startLoopbackServer((_request, response) => response.end(script));
  onTestFinished(office.stop);
  return new Proxies(resolve(THREAD), async () => ({ file: `${office.url}/proxy.pac`, bypass: [] }));
}

test('a proxy file names the proxy for each address', async () => {
  const proxies = await startOffice(`function FindProxyForURL(url, host) {
    if (dnsDomainIs(host, '.intern.example')) return 'DIRECT';
    return url.startsWith('https:') ? 'SOCKS5 gate.example:1080; DIRECT' : 'PROXY web.example:8080; PROXY b:1';
  }`);
  const find = (url: string) => Promise.all([proxies.describe(url), proxies.find(url)]);
  expect(await find('https://a.example/')).toEqual(['SOCKS5 gate.example:1080; DIRECT', 'socks5://gate.example:1080']);
  expect(await find('http://a.example/')).toEqual(['PROXY web.example:8080; PROXY b:1', 'http://web.example:8080']);
  expect(await find('https://x.intern.example/')).toEqual(['DIRECT', '']);
  expect(await find('http://localhost:3000/')).toEqual(['DIRECT', '']);
  proxies.mode = 'direct';
  expect(await proxies.find('http://a.example/')).toBe('');
});

test.each([
  ['that never returns', 'function FindProxyForURL() { for (;;); }', 'does not answer'],
  ['that fails', 'function FindProxyForURL() { return nothing.there; }', 'failed'],
  ['that is no script', '<html>Please sign in</html>', 'failed'],
])(
  'a file %s counts as none',
  async (_, script, reason) => {
    const warned = vi.spyOn(console, 'warn').mockReturnValue();
    const proxies = await startOffice(script);
    expect(await proxies.describe('https://a.example/')).toBe('DIRECT');
    expect(await proxies.describe('https://b.example/')).toBe('DIRECT');
    expect(warned.mock.lastCall![0]).toContain(reason);
  },
  10_000,
);

test('a file out of reach counts as none', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const proxies = new Proxies(resolve(THREAD), async () => ({ file: 'http://127.0.0.1:9/proxy.pac', bypass: [] }));
  expect(await proxies.find('https://a.example/')).toBe('');
});
