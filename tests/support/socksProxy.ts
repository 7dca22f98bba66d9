/*
 * Plays the proxy's side of the SOCKS handshake, records the requested name, then joins the client
 * to the fixed local port. Each handshake message is expected to arrive as one chunk.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { connect, createServer, type Server } from 'node:net';

/** A SOCKS 5 proxy that leads every name to one port of this machine, and notes the names. */
export async function startSocksProxy(port: number): Promise<{ url: string; asked: string[]; server: Server }> {
  const asked: string[] = [];
  const server = createServer(async socket => {
    socket.on('error', () => socket.destroy());
    await once(socket, 'data');
    socket.write(Buffer.from([5, 0]));
    const [request] = (await once(socket, 'data')) as [Buffer];
    // Byte 4 holds the length of the name and the name starts at byte 5: `example.com` has 11
    // bytes, so bytes 5 to 15 are read.
    asked.push(request.toString('latin1', 5, 5 + request[4]!));
    const target = connect(port, '127.0.0.1', () => {
      socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
      socket.pipe(target).pipe(socket);
    });
    target.on('error', () => socket.destroy());
    socket.on('close', () => target.destroy());
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return { url: `socks5://127.0.0.1:${(server.address() as AddressInfo).port}`, asked, server };
}
