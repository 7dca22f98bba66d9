import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach } from 'vitest';
import { describeWorkbenches, killWorkbenches } from './workbench';

const PORTS = 100;

/** Listens on the last port of a range for as long as this process runs, so that nobody else takes the range. */
async function holdRange(first: number): Promise<boolean> {
  const server = createServer().unref();
  server.listen({ port: first + PORTS - 1, host: '127.0.0.1', exclusive: true });
  return once(server, 'listening').then(
    () => true,
    () => false,
  );
}

// Every gateway looks for its port from here upwards. Tests that run side by side would take ports from each other
// between the look and the start, and then talk to each other's gateway.
let first = 20_000;
while (!(await holdRange(first))) first += PORTS;
process.env.CRUBELAI_GATEWAY_PORT = String(first);

// The runtime asks a provider again after this time, and doubles it each time.
process.env.OPENCLAW_RETRY_PAUSE_MS = '20';

afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') console.error(await describeWorkbenches());
});

// Browsers leave files behind, and whatever is killed does. It all goes with the folder.
const folder = mkdtempSync(join(tmpdir(), 'test-'));
process.env.TMPDIR = folder;

afterAll(async () => {
  await killWorkbenches();
  // The browser and the gateway write until their last moment.
  await rm(folder, { recursive: true, force: true, maxRetries: 10 }).catch(console.warn);
});
