import fs from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import multipart from '@fastify/multipart';
import staticFiles from '@fastify/static';
import websocket from '@fastify/websocket';
import { MAX_CALL_BYTES, MAX_UPLOAD_BYTES, type WebConsoleStatus } from '@shared/app/webConsole';
import fastify, { type FastifyInstance } from 'fastify';
import { t } from '../texts';
import { EventSockets } from './eventSockets';
import { securityHeaders } from './headers';
import { Pairing } from './pairing';
import { addRoutes } from './routes';

const HOST = '127.0.0.1';
const PAGE = 'index.html';

export interface WebConsoleOptions {
  /** The folder of the built page. */
  staticRoot: string;
  /** Each upload gets a folder of its own in here. */
  uploadsRoot: string;
  invokeRpc(method: string, params: unknown[]): Promise<unknown>;
  getWorkspaceRoots(): string[];
  maxUploadBytes?: number;
  pairingTokenTtlMs?: number;
}

/** Shows the window's page in the user's own browser. Only a browser that opened one of our links can use it. */
export class WebConsoleServer {
  private readonly sockets = new EventSockets();
  private readonly pairing: Pairing;
  private starting: Promise<FastifyInstance> | undefined;
  private origin = '';

  constructor(private readonly options: WebConsoleOptions) {
    this.pairing = new Pairing(options.pairingTokenTtlMs ?? 60_000);
  }

  readonly publish = this.sockets.publish;

  /** Does nothing if it already runs. */
  async start(): Promise<WebConsoleStatus> {
    this.starting ??= this.listen().catch(error => {
      this.starting = undefined;
      throw error;
    });
    await this.starting;
    return this.getStatus();
  }

  getStatus(): WebConsoleStatus {
    return { running: !!this.origin, ...(this.origin && { url: this.origin }), clients: this.sockets.count };
  }

  /** Returns a link that pairs one browser. Its secret is in the fragment, which is never sent or logged. */
  createPairingUrl(): string {
    if (!this.origin) throw new Error(t('consoleNotRunning'));
    return `${this.origin}/#pair=${this.pairing.createToken()}`;
  }

  /** Also ends all sessions. The next start has another port. */
  async stop(): Promise<void> {
    const server = await this.starting?.catch(() => undefined);
    this.starting = undefined;
    this.origin = '';
    this.pairing.clear();
    this.sockets.closeAll();
    if (!server) return;
    await server.close();
    console.info('[WebConsole] 本地服务已停止');
  }

  private async listen(): Promise<FastifyInstance> {
    const { staticRoot, uploadsRoot, maxUploadBytes: fileSize = MAX_UPLOAD_BYTES } = this.options;
    await fs.promises.mkdir(uploadsRoot, { recursive: true });
    const headers = securityHeaders(await fs.promises.readFile(path.join(staticRoot, PAGE), 'utf8'));

    const server = fastify({ bodyLimit: MAX_CALL_BYTES, forceCloseConnections: true });
    server.addHook('onRequest', async (_request, reply) => void reply.headers(headers));
    await server.register(websocket, { options: { perMessageDeflate: false, maxPayload: 1024 } });
    await server.register(multipart, { limits: { files: 1, fields: 4, fileSize }, throwFileSizeLimit: false });
    await server.register(staticFiles, {
      root: staticRoot,
      maxAge: '1h',
      // Otherwise the browser could show the page of an earlier release.
      setHeaders: (reply, file) => path.basename(file) === PAGE && reply.header('Cache-Control', 'no-store'),
    });
    server.setNotFoundHandler((request, reply) => {
      if (request.url.startsWith('/api/')) return reply.code(404).send({ error: 'Not found' });
      return reply.sendFile(PAGE);
    });
    addRoutes(server, { ...this.options, pairing: this.pairing, sockets: this.sockets, getOrigin: () => this.origin });

    await server.listen({ host: HOST, port: 0 });
    const { port } = (server.server.address() ?? {}) as Partial<AddressInfo>;
    if (!port) {
      await server.close();
      throw new Error(t('consoleHasNoPort'));
    }
    this.origin = `http://${HOST}:${port}`;
    console.info(`[WebConsole] 本地服务已启动：${this.origin}`);
    return server;
  }
}
