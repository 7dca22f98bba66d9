import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { Events } from '../events';
import type { Rect, View } from '../types';
import { errorCode } from '../window/errorCodes';
import { keepCookies, watchNetwork } from './cookies';
import { allowFraming, isDownload } from './framing';
import { GUEST_BINDING, GUEST_WORLD, type GuestReport, guestSource } from './guest';

/** How long a page has to respond before it is interrupted. */
const PATIENCE_MS = 1_000;

/** The limit for pages whose headers are changed: they are held in memory. */
const MOST_BYTES = 64 << 20;
const PIECE_BYTES = 1 << 20;

type ViewEvents = {
  started(): void;
  stopped(): void;
  failed(code: number): void;
  ready(): void;
  title(text: string): void;
  navigated(url: string, inPage: boolean): void;
  message(message: unknown): void;
};

/** What a view needs of the page around it. */
export interface Embedder {
  session: CDPSession;
  /** Takes a screenshot of a part of the page. */
  capture(area: Rect): Promise<Uint8Array>;
  run(script: string): Promise<unknown>;
}

/**
 * A frame that works like an embedded browser. Once it shows another site, the browser gives it a session of its own.
 */
export class FrameView implements View {
  url = '';
  title = '';
  readonly frameId: string;
  private name: string;
  private embedder: Embedder;
  private events = new Events<ViewEvents>();
  readonly on = this.events.on;
  private guestScript: string;
  private session: CDPSession | undefined;
  private guest: number | undefined;
  private factor = 1;
  private loader = '';
  private crashed = false;

  constructor(frameId: string, name: string, embedder: Embedder, guestScript: string | undefined) {
    this.frameId = frameId;
    this.name = name;
    this.embedder = embedder;
    this.guestScript = guestSource(guestScript);
  }

  /** Starts using the frame's own session. The frame is paused until this has finished. */
  async enter(session: CDPSession): Promise<void> {
    this.session = session;
    this.listen(session);
    keepCookies(session, () => true);
    const patterns = [{ urlPattern: 'http*', resourceType: 'Document' as const, requestStage: 'Response' as const }];
    await Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: GUEST_BINDING, executionContextName: GUEST_WORLD }),
      session.send('Page.enable'),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.guestScript, worldName: GUEST_WORLD }),
      watchNetwork(session),
      session.send('Fetch.enable', { patterns }),
    ]);
  }

  async load(url: string): Promise<void> {
    await this.interrupt();
    // Until the frame has its own session, nothing else reports its loads.
    const silent = !this.session;
    if (silent) this.events.emit('started');
    const { errorText } = await this.embedder.session.send('Page.navigate', { url, frameId: this.frameId });
    if (!errorText) return;
    const code = errorCode(errorText);
    if (silent) {
      this.events.emit('failed', code);
      this.events.emit('stopped');
    }
    throw new Error(`${errorText} (${code}) loading '${url}'`);
  }

  reload(): void {
    this.interrupt().then(() => {
      // A crashed page can't reload itself.
      if (this.crashed) this.load(this.url).catch(() => undefined);
      else this.evaluate('location.reload()');
    });
  }

  stop(): void {
    this.interrupt().then(() => this.evaluate('window.stop()'));
  }

  zoom(factor: number): void {
    this.factor = factor;
    this.evaluate(`document.documentElement.style.zoom = ${JSON.stringify(factor)}`);
  }

  async capture(): Promise<Uint8Array> {
    const area = await this.embedder.run(`(frame => {
      const { x, y } = frame.getBoundingClientRect();
      const { clientLeft, clientTop, clientWidth: width, clientHeight: height } = frame;
      return { x: x + clientLeft, y: y + clientTop, width, height };
    })(document.getElementsByName(${JSON.stringify(this.name)})[0])`);
    return this.embedder.capture(area as Rect);
  }

  send(message: unknown): void {
    if (this.guest === undefined) return;
    const expression = `guestHost.receive(${JSON.stringify(message) ?? 'undefined'})`;
    this.session?.send('Runtime.evaluate', { expression, contextId: this.guest }).catch(() => undefined);
  }

  /**
   * Continues a paused page load without the headers that forbid embedding. Returns whether the request belonged to
   * this frame.
   */
  admit(session: CDPSession, paused: Protocol.Fetch.RequestPausedEvent): boolean {
    const { requestId, frameId, responseStatusCode = 0, responseHeaders = [], resourceType } = paused;
    const headers = frameId === this.frameId && resourceType === 'Document' && allowFraming(responseHeaders);
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400;
    if (!headers || isRedirect || paused.responseErrorReason || isDownload(responseHeaders)) return false;
    const answer = async () => {
      const body = await readBody(session, requestId);
      await session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: responseStatusCode,
        // The body is already decoded.
        responseHeaders: headers.filter(({ name }) => !/^content-(encoding|length)$/i.test(name)),
        body: body.toString('base64'),
      });
    };
    answer().catch(() => {
      session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => undefined);
    });
    return true;
  }

  /** Until the frame has a session, its events arrive on the page's. */
  private listen(session: CDPSession): void {
    const isOurs = (frameId: string) => frameId === this.frameId;

    session.on('Page.frameStartedNavigating', ({ frameId, loaderId }) => {
      if (isOurs(frameId)) this.loader = loaderId;
    });
    session.on('Page.frameStartedLoading', ({ frameId }) => isOurs(frameId) && this.events.emit('started'));
    session.on('Page.frameStoppedLoading', ({ frameId }) => isOurs(frameId) && this.events.emit('stopped'));
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!isOurs(frame.id)) return;
      this.crashed = false;
      if (!frame.unreachableUrl) this.arrive(frame.url, false);
    });
    session.on('Inspector.targetCrashed', () => {
      this.crashed = true;
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => isOurs(frameId) && this.arrive(url, true));
    session.on('Page.domContentEventFired', () => {
      if (this.factor !== 1) this.zoom(this.factor);
      this.events.emit('ready');
    });
    session.on('Network.loadingFailed', ({ requestId, errorText }) => {
      if (requestId === this.loader) this.events.emit('failed', errorCode(errorText));
    });
    session.on('Fetch.requestPaused', paused => {
      if (!this.admit(session, paused)) {
        session.send('Fetch.continueRequest', { requestId: paused.requestId }).catch(() => undefined);
      }
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name === GUEST_WORLD && isOurs(context.auxData?.frameId)) this.guest = context.id;
    });
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === GUEST_BINDING) this.hear(JSON.parse(payload));
    });
  }

  private arrive(url: string, inPage: boolean): void {
    this.url = url;
    this.events.emit('navigated', url, inPage);
  }

  private hear(report: GuestReport): void {
    if ('title' in report) {
      this.title = report.title;
      this.events.emit('title', report.title);
    } else {
      this.events.emit('message', report.message);
    }
  }

  /** Stops the page's script if it does not respond. Otherwise it would be impossible to leave the page. */
  private async interrupt(): Promise<void> {
    const session = this.session;
    if (!session || this.crashed) return;
    const heard = session.send('Runtime.evaluate', { expression: '0' }).catch(() => undefined);
    if ((await Promise.race([heard, wait(PATIENCE_MS, 'hangs')])) !== 'hangs' || this.crashed) return;
    session.send('Runtime.terminateExecution').catch(() => undefined);
  }

  private evaluate(expression: string): void {
    this.session?.send('Runtime.evaluate', { expression }).catch(() => undefined);
  }
}

/** Reads in pieces, because the browser freezes while it returns a large body. */
async function readBody(session: CDPSession, requestId: string): Promise<Buffer> {
  const { stream: handle } = await session.send('Fetch.takeResponseBodyAsStream', { requestId });
  const pieces: Buffer[] = [];
  try {
    for (let size = 0; size <= MOST_BYTES; ) {
      const { data, base64Encoded, eof } = await session.send('IO.read', { handle, size: PIECE_BYTES });
      const piece = Buffer.from(data, base64Encoded ? 'base64' : 'utf8');
      pieces.push(piece);
      size += piece.length;
      if (eof) return Buffer.concat(pieces);
    }
  } finally {
    session.send('IO.close', { handle }).catch(() => undefined);
  }
  throw new Error('The page is too large to be embedded.');
}
