import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { Events } from '../events';
import type { Rect, View } from '../types';
import { errorCode } from '../window/errorCodes';
import { keepCookies, watchNetwork } from './cookies';
import { allowFraming, isDownload } from './framing';
import { GUEST_BINDING, GUEST_WORLD, type GuestReport, guestSource } from './guest';

/** How long a page may be too busy to hear that it is left. */
const PATIENCE_MS = 1_000;

/** A page whose headers are changed passes through our memory as a whole. */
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
  /** Takes the picture of a part of the page. */
  capture(area: Rect): Promise<Uint8Array>;
  run(script: string): Promise<unknown>;
}

/**
 * A frame as an embedded browser. As soon as it shows another site the browser gives it a session of its own, which
 * stays with it from then on.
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

  /** Takes the frame's own session over. The frame waits until the answer is there. */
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
    // Until the frame has a session of its own there is nobody else to tell of its loads.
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
      // Nobody is left in a crashed page who could do it.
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

  /** Lets a page of this frame through that its site wants to show only by itself. True when it was ours to answer. */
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
        // The body comes decoded.
        responseHeaders: headers.filter(({ name }) => !/^content-(encoding|length)$/i.test(name)),
        body: body.toString('base64'),
      });
    };
    answer().catch(() => {
      session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => undefined);
    });
    return true;
  }

  /** Events of the frame come from the page's session until it has one of its own. */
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

  /** Breaks off what the page does when it does not answer: nobody could leave a page that hangs. */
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

/** In pieces: the browser would stand still while it hands out a large body in one. */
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
