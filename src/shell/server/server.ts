import { randomUUID } from 'node:crypto';
import type { IncomingMessage, RequestListener, Server, ServerResponse } from 'node:http';
import { escapeXml } from '../escapeXml';
import type { Off } from '../types';
import type { Address } from './addressFile';
import { claimAddress, hostOf } from './claim';
import { fileBelow, sendFile } from './files';
import { createLaunchReceiver, HAND_OVER_PATH, type Launch } from './handOver';
import { Schemes } from './schemes';
import { acceptSockets, type Peer, SOCKET_PATH } from './sockets';

export const EMPTY_PATH = '/start';

export const isEmptyPage = (url: string) => URL.canParse(url) && new URL(url).pathname === EMPTY_PATH;

export type HeaderHook = (url: string, headers: Record<string, string[]>) => Record<string, string[]>;

/** Serves the window's page, the bridge and the custom schemes at one fixed address. */
export class WindowServer {
  private root: string;
  private servers: Server[] = [];
  private peers = new Map<string, Peer>();
  private pageOrigins = new Set<string>();
  private headerHook: HeaderHook = (_url, headers) => headers;
  readonly schemes = new Schemes();
  /** Empty until `claim` has succeeded. */
  origin = '';
  /** A rule for the browser while the page is served on another port. */
  resolverRule: string | undefined;

  private entrances = new Map<string, { home: string; opened: Promise<void> }>();

  constructor(root: string) {
    this.root = root;
  }

  /** Returns false if a running program has the address. It has then received this launch. */
  async claim(userData: string, launch: Launch, launched: (launch: Launch) => void): Promise<boolean> {
    const claim = await claimAddress(userData, launch, address => this.listener(address, launched));
    if (!claim) return false;
    const host = hostOf(claim.address.port);
    this.origin = `http://${host}`;
    if (claim.port !== claim.address.port) this.resolverRule = `MAP ${host} 127.0.0.1:${claim.port}`;
    this.servers = claim.servers;
    const isOurs = (origin: string) => this.pageOrigins.has(origin);
    acceptSockets(claim.servers, host, isOurs, token => this.peers.get(token));
    return true;
  }

  get socketUrl(): string {
    return `${this.origin.replace('http', 'ws')}${SOCKET_PATH}`;
  }

  /** Returns where the page finds a file of a custom scheme. */
  schemeRoute(url: string): string | undefined {
    const path = this.schemes.route(url);
    return path && this.origin + path;
  }

  /** Lets a page of this origin connect with the token. */
  admit(token: string, origin: string, peer: Peer): Off {
    this.pageOrigins.add(origin);
    this.peers.set(token, peer);
    return () => this.peers.delete(token);
  }

  changeHeaders(hook: HeaderHook): Off {
    this.headerHook = hook;
    return () => {
      this.headerHook = (_url, headers) => headers;
    };
  }

  /**
   * Returns an address for a new window that leads to `home`, but only once `open` has been called. Until then there is
   * time to prepare the page.
   */
  entrance(home: string): { url: string; open(): void } {
    const id = randomUUID();
    let open = () => {};
    const opened = new Promise<void>(resolve => {
      open = resolve;
    });
    this.entrances.set(id, { home, opened });
    return { url: `${this.origin}${EMPTY_PATH}?window=${id}`, open };
  }

  close(): void {
    for (const server of this.servers) {
      server.close();
      server.closeAllConnections();
    }
  }

  private listener(address: Address, launched: (launch: Launch) => void): RequestListener {
    const host = hostOf(address.port);
    const receiveLaunch = createLaunchReceiver(address.secret, launched);

    const answer = async (request: IncomingMessage, response: ServerResponse) => {
      // A request for another host name is an attempt of another site to read our pages.
      if (request.headers.host !== host) {
        response.writeHead(403).end();
        return;
      }
      const url = request.url ?? '/';
      if (url === HAND_OVER_PATH) return receiveLaunch(request, response);
      if (url.startsWith(this.schemes.path)) return this.schemes.serve(request, response);
      const { pathname, searchParams } = new URL(url, `http://${host}`);
      const entrance = this.entrances.get(searchParams.get('window') ?? '');
      if (pathname === EMPTY_PATH && entrance) {
        await entrance.opened;
        this.entrances.delete(searchParams.get('window')!);
        response.writeHead(302, { Location: entrance.home, 'Cache-Control': 'no-store' }).end();
        return;
      }
      if (pathname === EMPTY_PATH) return sendEmptyPage(response, searchParams);
      const file = fileBelow(this.root, pathname === '/' ? '/index.html' : pathname);
      return sendFile(response, file, own => this.change(`http://${host}${url}`, own));
    };

    return (request, response) => {
      answer(request, response).catch(error => {
        console.error('[Shell] A request of the window failed:', error);
        if (response.headersSent) response.destroy();
        else response.writeHead(500).end();
      });
    };
  }

  private change(url: string, own: Record<string, string>): Record<string, string[]> {
    const headers = Object.fromEntries(Object.entries(own).map(([name, value]) => [name, [value]]));
    return this.headerHook(url, headers);
  }
}

/** Shown until the real page is loaded. */
function sendEmptyPage(response: ServerResponse, parameters: URLSearchParams): void {
  const background = parameters.get('background') ?? '';
  const colour = /^#[0-9a-f]{3,8}$/i.test(background) ? background : '#ffffff';
  const title = escapeXml(parameters.get('title') ?? '');
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
  response.end(
    `<!doctype html><meta name="google" content="notranslate"><title>${title}</title><body style="background:${colour}">`,
  );
}
