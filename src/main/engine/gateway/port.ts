import net from 'node:net';
import { BROWSER_PORT_OFFSET } from '@shared/runtime/frames';

export const DEFAULT_GATEWAY_PORT = Number(process.env.CRUBELAI_GATEWAY_PORT) || 18789;
const GATEWAY_PORT_SCAN_LIMIT = 80;
const SCAN_BATCH_SIZE = 10;

export const isValidPort = (port: unknown): port is number =>
  Number.isInteger(port) && (port as number) >= 1 && (port as number) <= 65535;

function isPortAvailable(port: number): Promise<boolean> {
  if (!isValidPort(port)) return Promise.resolve(false);
  return new Promise(resolve => {
    // A client that looks for the last gateway may connect meanwhile. The server would wait for it before it closes.
    const server = net.createServer(client => client.destroy());
    server.once('error', () => resolve(false));
    server.listen({ port, host: '127.0.0.1', exclusive: true }, () => server.close(() => resolve(true)));
  });
}

/** Returns the first of these ports whose pair is free, else the lowest free one above `first`. */
export async function chooseGatewayPort(first: number, others: (number | null)[]): Promise<number> {
  for (const port of new Set([first, ...others])) {
    if (port !== null && (await findFreePair([port])) !== undefined) return port;
  }
  for (let offset = 1; offset <= GATEWAY_PORT_SCAN_LIMIT; offset += SCAN_BATCH_SIZE) {
    const batch = Array.from({ length: SCAN_BATCH_SIZE }, (_, index) => first + offset + index);
    const port = await findFreePair(batch);
    if (port !== undefined) return port;
  }
  throw new Error('No available loopback port for OpenClaw gateway.');
}

/** The browser service has a port of its own and receives the gateway's token. So both ports must be free. */
async function findFreePair(ports: number[]): Promise<number | undefined> {
  // Test each port only once, because simultaneous tests of the same port block each other.
  const tested = [...new Set(ports.flatMap(port => [port, port + BROWSER_PORT_OFFSET]))];
  const answers = await Promise.all(tested.map(isPortAvailable));
  const free = new Set(tested.filter((_, index) => answers[index]));
  return ports.find(port => free.has(port) && free.has(port + BROWSER_PORT_OFFSET));
}
