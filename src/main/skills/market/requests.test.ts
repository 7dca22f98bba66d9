/*
 * Runs the two marketplace requests from the bridge down to real HTTP against a small server on
 * this machine. The server notes each path it is asked for, so the tests can compare both the
 * answers and the requests. A new server starts for each test, and the environment variables point
 * to it.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createTestBridge } from '@support/mainBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registerMarketRequests } from './requests';

const { bridge, ask } = createTestBridge();
// Registered once, before any server exists. This works because the address is read anew for each
// request.
registerMarketRequests(bridge, fetch);
let server: Server;
let asked: string[];

beforeEach(async () => {
  asked = [];
  server = createServer((request, response) => {
    asked.push(request.url!);
    // A slash added to the store's address would end here and fail the test.
    if (request.url === '/store/') response.writeHead(500).end();
    else response.end(request.url === '/store' ? 'anything' : '{"items":[{"slug":"a"}],"nextCursor":"b"}');
  }).listen(0, '127.0.0.1');
  // The port is chosen by the system and known once the server listens.
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv('VUDIZIZAD_SKILL_STORE_URL', `${url}/store`);
  vi.stubEnv('OPENCLAW_CLAWHUB_URL', url);
});
afterEach(() => {
  vi.unstubAllEnvs();
  server.close();
});

test('returns both catalogues', async () => {
  expect(await ask('skills:fetchMarketplace')).toEqual({ success: true, data: 'anything' });
  expect(await ask('skills:fetchClawHub')).toMatchObject({
    success: true,
    page: { skills: [{ id: 'a' }], nextCursor: 'b' },
  });
  // The server sends `items` for a search too, where `results` is expected, so this shows how a
  // failure in reading reaches the caller.
  expect(await ask('skills:fetchClawHub', { query: 'x' })).toEqual({
    success: false,
    error: 'Invalid ClawHub skill list',
  });
  expect(asked).toEqual(['/store', '/api/v1/skills?limit=50&sort=downloads', '/api/v1/search?limit=50&q=x']);
});

test('asks nobody where there is no catalogue, and nobody without encryption', async () => {
  for (const url of ['https://hub.invalid', 'http://hub.example']) {
    // Replaces the address of the local server for this test; both addresses must be refused with
    // an error.
    vi.stubEnv('OPENCLAW_CLAWHUB_URL', url);
    expect(await ask('skills:fetchClawHub')).toMatchObject({ success: false, error: expect.any(String) });
  }
  expect(asked).toEqual([]);
});
