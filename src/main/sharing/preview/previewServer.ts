import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { answerPreviewRequest, type PreviewSessionEntry } from './answer';
import { SLIDE_PAGE } from './officeRoutes';

interface PreviewSession {
  sessionId: string;
  url: string;
}

interface RunningServer {
  server: Server;
  port: number;
}

/**
 * Shows files of the disk to frames of the window, each with what lies beside it. Every folder has a port of its own,
 * which makes it another site to the browser: one page cannot read what another one shows.
 */
export class PreviewServer {
  /** Of the built renderer for the pages that show presentations. */
  readonly #slideScript: string;
  readonly #servers = new Map<string, Promise<RunningServer>>();
  readonly #ports = new Set<number>();
  readonly #sessions = new Map<string, PreviewSessionEntry>();

  constructor(slideScript: string) {
    this.#slideScript = slideScript;
  }

  async createPreviewSession(filePath: string): Promise<PreviewSession> {
    const file = path.resolve(filePath);
    if (!(await fs.promises.stat(file)).isFile()) throw new Error('Preview target is not a file');
    return this.#open(file, 'html', encodeURIComponent(path.basename(file)));
  }

  /** The file is not looked at: its page tells when it is missing. */
  createOfficePreviewSession(filePath: string): Promise<PreviewSession> {
    return this.#open(path.resolve(filePath), 'pptx', SLIDE_PAGE);
  }

  destroyPreviewSession(sessionId: string): void {
    this.#sessions.delete(sessionId);
  }

  isPreviewServerUrl(address: string): boolean {
    if (!URL.canParse(address)) return false;
    const { hostname, port } = new URL(address);
    return hostname === '127.0.0.1' && this.#ports.has(Number(port));
  }

  async stop(): Promise<void> {
    const servers = [...this.#servers.values()];
    this.#servers.clear();
    this.#ports.clear();
    this.#sessions.clear();
    for (const starting of servers) {
      const running = await starting.catch(() => undefined);
      if (!running) continue;
      const closed = new Promise(done => running.server.close(done));
      // A film that somebody has paused would hold its connection for ever.
      running.server.closeAllConnections();
      await closed;
    }
    if (servers.length > 0) console.log('[HtmlPreviewServer] Stopped');
  }

  async #open(filePath: string, kind: PreviewSessionEntry['kind'], page: string): Promise<PreviewSession> {
    const folder = path.dirname(filePath);
    const rootDir = folder.endsWith(path.sep) ? folder : folder + path.sep;
    const { port } = await this.#serverOf(rootDir);
    const sessionId = randomBytes(16).toString('hex');
    const token = randomBytes(24).toString('hex');
    this.#sessions.set(sessionId, { rootDir, token, filePath, kind });
    return { sessionId, url: `http://127.0.0.1:${port}/${sessionId}/${page}?token=${token}` };
  }

  #serverOf(rootDir: string): Promise<RunningServer> {
    let server = this.#servers.get(rootDir);
    if (!server) {
      server = this.#start(rootDir);
      this.#servers.set(rootDir, server);
      server.catch(() => this.#servers.delete(rootDir));
    }
    return server;
  }

  async #start(rootDir: string): Promise<RunningServer> {
    const findSession = (sessionId: string) => {
      const session = this.#sessions.get(sessionId);
      return session?.rootDir === rootDir ? session : undefined;
    };
    const server = createServer((request, response) => {
      answerPreviewRequest(request, response, findSession, this.#slideScript).catch(error => {
        console.error('[HtmlPreviewServer] Request error:', error);
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
    server.on('error', error => console.error('[HtmlPreviewServer] Server error:', error));
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
    const { port } = (server.address() ?? {}) as Partial<AddressInfo>;
    if (!port) throw new Error('Failed to get server address');
    this.#ports.add(port);
    console.log(`[HtmlPreviewServer] Started on port ${port}`);
    return { server, port };
  }
}
