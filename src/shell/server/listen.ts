import { createServer, type RequestListener, type Server } from 'node:http';

/** The browser asks ::1 before 127.0.0.1: whoever holds only one of them could be answered for by another program. */
const HOSTS = ['127.0.0.1', '::1'];

/** The longest path of a file, in Chinese, is that long once it has been encoded for a custom scheme and its route. */
const LONGEST_ADDRESS = 32 << 10;

/** Listens on both loopback addresses. Answers nothing when the port is taken on either. */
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
    // EACCES: some systems keep ranges of ports for themselves.
    if (failure.code === 'EADDRINUSE' || failure.code === 'EACCES') return undefined;
    throw failure;
  }
  return servers;
}
