import { once } from 'node:events';
import { createServer } from 'node:net';
import { afterAll, afterEach } from 'vitest';
import { clearWorkbenches, describeWorkbenches } from './workbench';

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

afterAll(clearWorkbenches);
