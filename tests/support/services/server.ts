import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { generate } from 'selfsigned';
import type { Subject } from './subject';

/** A request as it came from the program. */
export interface ServiceRequest {
  host: string;
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string | string[] | undefined>;
  body: unknown;
}

/** Answers in place of the usual answer. If it neither sends nor returns anything, the usual answer follows. */
export type OwnAnswer = (reply: FastifyReply, request: FastifyRequest) => unknown;

const LOOPBACK = '127.0.0.1';

/** Browsers ask for icons and updates by themselves. */
const isBrowser = ({ headers }: Pick<IncomingMessage, 'headers'>) => headers['user-agent']?.startsWith('Mozilla/');

/**
 * One port for all services. A program reaches the account service there directly, and the others through it as a proxy,
 * at their real addresses.
 */
export async function startServer(subjects: Subject[]) {
  const requests: ServiceRequest[] = [];
  /** What was asked for and has no route. */
  const unknown = new Set<string>();
  const noteUnknown = (request: Pick<IncomingMessage, 'headers' | 'method'>, address: string) => {
    if (!isBrowser(request)) unknown.add(`${request.method} ${address}`);
  };
  const ownAnswers = new Map<string, OwnAnswer[]>();

  const apps = new Map<string, FastifyInstance>();
  for (const { hosts, register } of subjects) {
    for (const host of hosts) {
      if (!apps.has(host)) apps.set(host, createApp(host));
      apps.get(host)!.register(async app => register(app, host));
    }
  }

  function createApp(host: string): FastifyInstance {
    const app = fastify({ bodyLimit: 64 * 1024 * 1024 });
    app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_request, body, done) =>
      done(null, Object.fromEntries(new URLSearchParams(String(body)))),
    );
    app.addHook('preHandler', async (request, reply) => {
      const { method, headers, body } = request;
      const path = request.url.split('?')[0]!;
      requests.push({ host, method, path, query: { ...(request.query as object) }, headers, body });
      const own = ownAnswers.get(`${method} ${path}`)?.shift();
      if (!own) return;
      // A reply is a promise of its end, so it can't be awaited before it is sent.
      const given = own(reply, request);
      const answer = given === reply ? '' : await given;
      if (reply.sent) return reply;
      if (answer !== undefined) return reply.send(answer);
    });
    app.setNotFoundHandler((request, reply) => {
      noteUnknown(request, host + request.url.split('?')[0]);
      return reply.code(404).send({ error: 'There is no such address.' });
    });
    return app;
  }

  const answer = (request: IncomingMessage, response: ServerResponse) => {
    // Somebody who uses a proxy without TLS names the whole address.
    if (request.url!.startsWith('http:')) request.url = request.url!.replace(/^http:\/\/[^/]*/, '') || '/';
    const host = new URL(`http://${request.headers.host}`).hostname;
    const app = apps.get(host);
    if (app) return app.routing(request, response);
    noteUnknown(request, host + request.url);
    response.writeHead(404).end();
  };

  const hosts = [...apps.keys()].filter(host => host !== LOOPBACK);
  const certificate = await generate([{ name: 'commonName', value: 'Stand-ins for remote services' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    extensions: [
      { name: 'basicConstraints', cA: true },
      { name: 'subjectAltName', altNames: hosts.map(value => ({ type: 2, value })) },
    ],
  });
  const tls = createTlsServer({ key: certificate.private, cert: certificate.cert }, answer);
  const server = createServer(answer);
  const tunnels = new Set<Socket>();
  server.on('connect', (request, socket: Socket, head) => {
    // Who gets no answer that it likes may leave at any moment.
    socket.on('error', () => socket.destroy());
    const host = request.url!.replace(/:\d+$/, '');
    if (!apps.has(host)) {
      noteUnknown(request, request.url!);
      return void socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
    }
    tunnels.add(socket.once('close', () => tunnels.delete(socket)));
    socket.write('HTTP/1.1 200 Connection established\r\n\r\n');
    if (head.length) socket.unshift(head);
    tls.emit('connection', socket);
  });

  await Promise.all([...apps.values()].map(app => app.ready()));
  await once(server.listen(0, LOOPBACK), 'listening');
  return {
    url: `http://${LOOPBACK}:${(server.address() as AddressInfo).port}`,
    certificate: certificate.cert,
    requests,
    unknown,
    /** Replaces the answer to the next such request. `address` is the method and the path. */
    answer(address: string, own: OwnAnswer) {
      ownAnswers.set(address, [...(ownAnswers.get(address) ?? []), own]);
    },
    stop() {
      server.close();
      server.closeAllConnections();
      for (const socket of tunnels) socket.destroy();
    },
  };
}
