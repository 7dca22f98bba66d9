import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

const DONE_PAGE = `<!doctype html><meta charset="utf-8"><title>Qichacha authorization complete</title>
<h1>Qichacha authorization complete</h1><p>You can return to Kelvra Vorlo Code.</p>`;

/** Receives the end of a sign-in in the browser. */
export async function startCallbackServer(state: string): Promise<{ redirectUrl: string; close(): void }> {
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://localhost');
    const answer = (status: number, type: string, text: string) =>
      response.writeHead(status, { 'content-type': `text/${type}; charset=utf-8` }).end(text);
    if (url.pathname !== '/callback') answer(404, 'plain', 'Not found');
    else if (url.searchParams.get('state') !== state) answer(400, 'plain', 'Invalid state');
    else answer(200, 'html', DONE_PAGE);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    redirectUrl: `http://localhost:${port}/callback`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
