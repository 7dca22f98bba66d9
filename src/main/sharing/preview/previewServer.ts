/*
 * Hands out local addresses under which a file can be loaded together with what lies in its
 * folder. Opening a preview starts or reuses the server of that folder, then records a session
 * whose random id and token become part of the address. A request goes to answerPreviewRequest
 * along with a lookup that finds only sessions of the server's own folder. Ending a session leaves
 * its server running, and stop is what closes servers.
 */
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
 * Serves previews of files with everything beside them. Each folder has its own port, so that the browser treats it as
 * a separate site. Pages in different folders can't read each other.
 */
export class PreviewServer {
  /** Path of the built script that displays presentations. */
  private readonly slideScript: string;
  /**
   * Holds promises instead of servers, so that previews opened at the same time share one start.
   */
  private readonly servers = new Map<string, Promise<RunningServer>>();
  private readonly ports = new Set<number>();
  /**
   * Sessions of all folders by id. The lookup in start therefore has to compare the folder too.
   */
  private readonly sessions = new Map<string, PreviewSessionEntry>();

  constructor(slideScript: string) {
    this.slideScript = slideScript;
  }

  async createPreviewSession(filePath: string): Promise<PreviewSession> {
    const file = path.resolve(filePath);
    // A missing file makes stat reject, and that error reaches the caller as it is.
    if (!(await fs.promises.stat(file)).isFile()) throw new Error('Preview target is not a file');
    if (/\.pdf$/i.test(file) && !(await isWholePdf(file)))
      throw new Error('Preview target is not a whole PDF document');
    // Without encoding, a name such as "a#1.html" would end the path at the hash, and the token
    // behind it would never be sent.
    return this.open(file, 'html', encodeURIComponent(path.basename(file)));
  }

  /** Doesn't check the file. The page reports if it is missing. */
  createOfficePreviewSession(filePath: string): Promise<PreviewSession> {
    return this.open(path.resolve(filePath), 'pptx', SLIDE_PAGE);
  }

  destroyPreviewSession(sessionId: string): void {
    this.sessions.delete(sessionId);
  }

  isPreviewServerUrl(address: string): boolean {
    if (!URL.canParse(address)) return false;
    const { hostname, port } = new URL(address);
    // An address without a port gives Number('') = 0, which is never in the set because start
    // rejects it.
    return hostname === '127.0.0.1' && this.ports.has(Number(port));
  }

  async stop(): Promise<void> {
    // The list is copied and the maps are emptied before the first await, so a preview opened
    // during the loop gets a new server and not one that is closing.
    const servers = [...this.servers.values()];
    this.servers.clear();
    this.ports.clear();
    this.sessions.clear();
    for (const starting of servers) {
      const running = await starting.catch(() => undefined);
      if (!running) continue;
      // close comes first so that no new connection is accepted. Its callback runs once the
      // existing ones are gone, which the next step brings about.
      const closed = new Promise(done => running.server.close(done));
      // A paused video would keep its connection open forever.
      running.server.closeAllConnections();
      await closed;
    }
    if (servers.length > 0) console.log('[HtmlPreviewServer] Stopped');
  }

  private async open(filePath: string, kind: PreviewSessionEntry['kind'], page: string): Promise<PreviewSession> {
    const folder = path.dirname(filePath);
    // "/a/b" becomes "/a/b/", while the root "/" stays as it is. This exact text is the key of the
    // server and is compared again when a session is looked up.
    const rootDir = folder.endsWith(path.sep) ? folder : folder + path.sep;
    const { port } = await this.serverOf(rootDir);
    const sessionId = randomBytes(16).toString('hex');
    const token = randomBytes(24).toString('hex');
    this.sessions.set(sessionId, { rootDir, token, filePath, kind });
    return { sessionId, url: `http://127.0.0.1:${port}/${sessionId}/${page}?token=${token}` };
  }

  /**
   * Nothing is awaited between the lookup and the entry, so two callers can't both start a server.
   * A failed start is removed again, and the next preview tries anew.
   */
  private serverOf(rootDir: string): Promise<RunningServer> {
    let server = this.servers.get(rootDir);
    if (!server) {
      server = this.start(rootDir);
      this.servers.set(rootDir, server);
      server.catch(() => this.servers.delete(rootDir));
    }
    return server;
  }

  private async start(rootDir: string): Promise<RunningServer> {
    const findSession = (sessionId: string) => {
      const session = this.sessions.get(sessionId);
      return session?.rootDir === rootDir ? session : undefined;
    };
    const server = createServer((request, response) => {
      answerPreviewRequest(request, response, findSession, this.slideScript).catch(error => {
        console.error('[HtmlPreviewServer] Request error:', error);
        // The status can't change once headers are out. The answer is then merely ended.
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
    server.on('error', error => console.error('[HtmlPreviewServer] Server error:', error));
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
    const { port } = (server.address() ?? {}) as Partial<AddressInfo>;
    if (!port) throw new Error('Failed to get server address');
    this.ports.add(port);
    console.log(`[HtmlPreviewServer] Started on port ${port}`);
    return { server, port };
  }
}

const PDF_EDGE = 1024;

/** The browser's viewer has nothing but an error for others. The window reads what can be saved, or says what is wrong. */
async function isWholePdf(file: string): Promise<boolean> {
  const handle = await fs.promises.open(file);
  try {
    const { size } = await handle.stat();
    const read = async (position: number) => {
      // A short file fills only part of the buffer, so just bytesRead bytes are converted. With
      // latin1 each byte becomes one character, whatever binary data surrounds the marks.
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(PDF_EDGE), 0, PDF_EDGE, position);
      return buffer.toString('latin1', 0, bytesRead);
    };
    // For 5000 bytes the second read starts at 3976. For 300 it would start at -724, so it is
    // raised to 0 and both reads see the whole file.
    return (await read(0)).includes('%PDF-') && (await read(Math.max(0, size - PDF_EDGE))).includes('%%EOF');
  } finally {
    await handle.close();
  }
}
