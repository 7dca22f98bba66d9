/*
 * Checks how `claimAddress` treats a port that is already in use, with real servers and a
 * temporary user data directory for each test. The first test has the holder end in the middle of
 * the exchange, at either of its two requests. The second has a holder that accepts connections
 * but says nothing, once with a living process on record and once with an ended one.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readAddress, writeAddress } from './addressFile';
import { claimAddress } from './claim';
import { createLaunchReceiver } from './handOver';

test.each(['GET', 'POST'])(
  'a program that ends when it is asked by %s leaves its port to the next one',
  async method => {
    const userData = mkdtempSync(join(tmpdir(), 'claim-'));
    onTestFinished(() => rmSync(userData, { recursive: true, force: true }));
    const claim = (answer: RequestListener = () => {}) =>
      claimAddress(userData, { argv: [], cwd: '' }, () => answer, 5000);
    const { secret } = readAddress(userData);
    const receive = createLaunchReceiver(secret, () => {});
    // With GET the holder breaks off at the greeting. With POST it first answers the greeting
    // properly through `receive` and breaks off when the launch itself arrives.
    const ending = await claim((request, response) => {
      if (request.method !== method) return void receive(request, response);
      // The servers stop listening before the connection breaks, so the port is already free when
      // the other side sees the break and tries again.
      for (const server of ending!.servers) server.close();
      request.socket.destroy();
    });
    const next = await claim();
    for (const server of next!.servers) server.close();
    expect(next!.port).toBe(ending!.port);
  },
);

test('a silent port belongs to the running program as long as its process lives', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const userData = mkdtempSync(join(tmpdir(), 'claim-'));
  onTestFinished(() => rmSync(userData, { recursive: true, force: true }));
  const address = readAddress(userData);
  // Connections are accepted but get no answer, so each offer counts as silent after the 50 ms of
  // patience.
  const busy = createServer(() => {});
  await new Promise<void>(resolve => busy.listen(address.port, '127.0.0.1', resolve));
  onTestFinished(() => void busy.close());
  const claim = () => claimAddress(userData, { argv: [], cwd: '' }, () => () => {}, 50);

  writeAddress(userData, { ...address, holder: process.pid });
  await expect(claim()).rejects.toMatchObject({ code: 'HOLDER_SILENT', pid: process.pid });

  // `spawnSync` returns after the process has ended, so this number belongs to a process that no
  // longer runs.
  writeAddress(userData, { ...address, holder: spawnSync(process.execPath, ['-e', '']).pid });
  const claimed = await claim();
  for (const server of claimed!.servers) server.close();
  expect(claimed!.port).not.toBe(address.port);
  // The usual port and the secret survive; the replacement is merely noted beside them.
  expect(readAddress(userData)).toEqual({ ...address, standIn: claimed!.port, holder: process.pid });
});
