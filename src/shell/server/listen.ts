import { createServer, type RequestListener, type Server } from 'node:http';

/** Both are needed: the browser tries ::1 first, where another program could answer instead. */
const HOSTS = ['127.0.0.1', '::1'];

/** The longest file path, in Chinese, reaches this length after being encoded twice. */
const LONGEST_ADDRESS = 32 << 10;

/** Returns undefined if the port is in use on either address. */
export async function listen(port: number, answer: RequestListener): Promise<Server[] | undefined> {
  const servers: Server[] = [];
  for (const host of HOSTS) {
    const server = createServer({ keepAliveTimeout: 60_000, maxHeaderSize: LONGEST_ADDRESS }, answer);
    const failure = await new Promise<NodeJS.ErrnoException | undefined>(settle => {
      server.once('error', settle);
      server.listen({ port, host, exclusive: true }, () => settle(undefined));
    });
    if (!failure) {
      server.removeAllListeners('error');
      server.on('error', error => console.error('[Shell] The window server reports:', error));
      servers.push(server);
      continue;
    }
    const withoutIPv6 = host === '::1' && failure.code !== 'EADDRINUSE';
    if (withoutIPv6) continue;
    for (const open of servers) open.close();
    // EACCES: the system has reserved the port.
    if (failure.code === 'EADDRINUSE' || failure.code === 'EACCES') return undefined;
    throw failure;
  }
  return servers;
}
