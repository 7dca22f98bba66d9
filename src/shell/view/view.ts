import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import { Events } from '../events';
import type { Rect, View, ViewEvents } from '../types';
import { errorCode } from '../window/errorCodes';
import { type SiteCookies, watchNetwork } from './cookies';
import { GUEST_BINDING, GUEST_WORLD, type GuestReport, guestSource, ownCookiesSource } from './guest';
import { QuestionLimit } from './questionLimit';
import { Visits } from './visits';

/** How long a page has to respond before it is interrupted. */
const PATIENCE_MS = 1_000;

/** A page of the web may not lead a frame to this machine, as it may lead a browser's tab. */
const LED_TO_THIS_MACHINE = 'net::ERR_BLOCKED_BY_LOCAL_NETWORK_ACCESS_CHECKS';

/** What a view needs of the page around it. */
export interface Embedder {
  session: CDPSession;
  /** The origin of the page. */
  origin: string;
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
  /** Known a little earlier than `url`: before the page's first script runs. */
  shownUrl = '';
  readonly frameId: string;
  readonly questions = new QuestionLimit();
  /** Whether the user is on the way to another page. The old one may not hold them up with questions. */
  isLeaving = false;
  private readonly name: string;
  private readonly embedder: Embedder;
  private readonly cookies: SiteCookies;
  private readonly events = new Events<ViewEvents>();
  readonly on = this.events.on;
  private readonly guestScript: string;
  private readonly visits: Visits;
  private session: CDPSession | undefined;
  private guest: number | undefined;
  private loader = '';
  private lastFailure = '';
  /** Settled once the browser knows of the last reload. */
  private reloading: Promise<unknown> = Promise.resolve();
  private crashed = false;

  constructor(
    frameId: string,
    name: string,
    embedder: Embedder,
    { cookies, guestScript }: { cookies: SiteCookies; guestScript: string | undefined },
  ) {
    this.frameId = frameId;
    this.name = name;
    this.embedder = embedder;
    this.cookies = cookies;
    this.guestScript = guestSource(guestScript);
    this.visits = new Visits(
      embedder.session,
      url => this.tryToLoad(url),
      () => this.responds(),
    );
  }

  get canGoBack(): boolean {
    return this.visits.canGoBack;
  }

  get canGoForward(): boolean {
    return this.visits.canGoForward;
  }

  /** Starts using the frame's own session. The frame is paused until this has finished. */
  async enter(session: CDPSession): Promise<void> {
    this.session = session;
    this.listen(session);
    this.cookies.watch(
      session,
      frameId => frameId === this.frameId,
      () => this.url,
    );
    await Promise.all([
      session.send('Runtime.addBinding', { name: GUEST_BINDING, executionContextName: GUEST_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.guestScript, worldName: GUEST_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: ownCookiesSource() }),
      watchNetwork(session),
    ]);
  }

  async load(url: string): Promise<void> {
    await this.leave();
    // Until the frame has its own session, nothing else reports its loads.
    const silent = !this.session;
    if (silent) this.events.emit('started');
    const { errorText } = await this.embedder.session.send('Page.navigate', { url, frameId: this.frameId });
    if (silent || errorText) this.isLeaving = false;
    if (!errorText) return;
    const code = errorCode(errorText);
    if (silent) {
      this.events.emit('failed', code);
      this.events.emit('stopped');
    }
    throw new Error(`${errorText} (${code}) loading '${url}'`);
  }

  reload(): void {
    this.reloading = this.leave().then(async () => {
      // A crashed page can't reload itself. We don't wait for its load, which itself waits for this reload.
      if (this.crashed) return this.tryToLoad(this.url);
      this.evaluate('location.reload()');
      await this.responds();
    });
  }

  stop(): void {
    this.isLeaving = false;
    this.interrupt().then(() => this.evaluate('window.stop()'));
  }

  async go(steps: number): Promise<void> {
    await this.leave();
    if (!(await this.visits.go(steps).catch(() => false))) this.isLeaving = false;
  }

  zoom(factor: number): void {
    this.runOnFrame(`frame.style.zoom = ${Number(factor)}`).catch(() => undefined);
  }

  async capture(): Promise<Uint8Array> {
    const area = await this.runOnFrame(`(() => {
      const { x, y } = frame.getBoundingClientRect();
      const { clientLeft, clientTop, clientWidth, clientHeight, currentCSSZoom: zoom = 1 } = frame;
      return { x: x + clientLeft * zoom, y: y + clientTop * zoom, width: clientWidth * zoom, height: clientHeight * zoom };
    })()`);
    return this.embedder.capture(area as Rect);
  }

  send(message: unknown): void {
    if (this.guest === undefined) return;
    const expression = `guestHost.receive(${JSON.stringify(message) ?? 'undefined'})`;
    this.session?.send('Runtime.evaluate', { expression, contextId: this.guest }).catch(() => undefined);
  }

  private runOnFrame(expression: string): Promise<unknown> {
    return this.embedder.run(`(frame => ${expression})(document.getElementsByName(${JSON.stringify(this.name)})[0])`);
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
      if (this.isLeaving) this.questions.reset();
      this.isLeaving = false;
      if (!frame.unreachableUrl) this.arrive(frame.url, false);
      else if (this.lastFailure === LED_TO_THIS_MACHINE) this.tryToLoad(frame.unreachableUrl);
      this.lastFailure = '';
    });
    session.on('Inspector.targetCrashed', () => {
      this.crashed = true;
      this.events.emit('failed', errorCode('ERR_FAILED'));
      this.events.emit('stopped');
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (!isOurs(frameId)) return;
      this.isLeaving = false;
      this.arrive(url, true);
    });
    session.on('Page.domContentEventFired', () => this.events.emit('ready'));
    session.on('Network.loadingFailed', ({ requestId, errorText }) => {
      if (requestId !== this.loader) return;
      this.lastFailure = errorText;
      this.events.emit('failed', errorCode(errorText));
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
    this.visits.arrive(url).then(() => this.events.emit('history'));
  }

  private hear(report: GuestReport): void {
    if ('title' in report) {
      this.title = report.title;
      this.events.emit('title', report.title);
    } else {
      this.events.emit('message', report.message);
    }
  }

  private async leave(): Promise<void> {
    this.isLeaving = true;
    // A reload that comes after the user's next step would take its place.
    await this.reloading;
    await this.interrupt();
  }

  /** Stops the page's script if it does not respond. Otherwise it would be impossible to leave the page. */
  private async interrupt(): Promise<void> {
    const session = this.session;
    if (!session || this.crashed || (await this.responds()) || this.crashed) return;
    session.send('Runtime.terminateExecution').catch(() => undefined);
  }

  /** Returns false if the page's script keeps it busy for too long. */
  private async responds(): Promise<boolean> {
    const heard = this.session?.send('Runtime.evaluate', { expression: '0' }).catch(() => undefined);
    return (await Promise.race([heard, wait(PATIENCE_MS, 'hangs')])) !== 'hangs';
  }

  private evaluate(expression: string): void {
    this.session?.send('Runtime.evaluate', { expression }).catch(() => undefined);
  }

  private tryToLoad(url: string): void {
    this.load(url).catch(() => undefined);
  }
}
