import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { WebSocket } from 'ws';
import { isHeadless } from '../browser/browser';
import { Events } from '../events';
import { isEmptyPage } from '../server/server';
import type { Page, PageEvents, Rect, View } from '../types';
import { Views } from '../view/views';
import { type CallMessage, FRAME_PRESSED, fillHoles } from '../wire';
import { errorCode } from './errorCodes';
import { cutPicture } from './picture';
import { carryOut, decide, type RequestRules } from './requests';

/** Permissions that our pages have without asking the user. */
const GRANTED = [
  { name: 'clipboard-write', allowWithoutSanitization: true },
  { name: 'window-management' },
  { name: 'notifications' },
];

/** Not for any page, embedded or ours. */
const DENIED = [{ name: 'microphone' }, { name: 'camera' }];

/** What a page needs from its window. */
export interface PageSurroundings extends RequestRules {
  /** Handles a call from the page. */
  answer(page: WindowPage, channel: string, args: unknown[]): unknown;
  schemePatterns(): string[];
  /** The script for windows with a bridge. */
  script?: string;
  /** The script for all frames in such a window. */
  frameScript?: string;
  /** Pages of this origin get the permissions. */
  origin?: string;
  /** Called when the user closes the window. Returns whether it stays open. */
  closing(): boolean;
  /** Called when the page has drawn something. */
  ready(): void;
  /** Restarts the browser after a crash. */
  reopen(): void;
}

// The browser announces a navigation, then asks at once whether the page may be left.
const NAVIGATION_MS = 1_000;

/** A page that has not come by then was stopped by the user. */
const ARRIVAL_MS = 1_000;

const BROKEN_OFF = 'net::ERR_ABORTED';

/** A minimised window never draws the picture that it is asked for. */
const CAPTURE_MS = 5_000;

export class WindowPage implements Page {
  url = '';
  loading = true;
  /** Whether the browser shows its crash page. */
  crashed = false;
  private events = new Events<PageEvents>();
  readonly on = this.events.on;
  private surroundings: PageSurroundings;
  private session: CDPSession | undefined;
  private mainFrame = '';
  private sockets = new Set<WebSocket>();
  private loadedBeforeLink = false;
  /** Start time of the current navigation. */
  private navigatingSince = Number.NEGATIVE_INFINITY;
  private views: Views | undefined;
  /** The address that belongs in this window. */
  private home = '';
  /** Whether the window's page has replaced the empty one. */
  private arrived = false;
  /** Undefined if the browser itself follows the system. */
  private systemIsDark: boolean | undefined;
  /** Whether the page has finished loading. */
  private complete = false;

  constructor(surroundings: PageSurroundings) {
    this.surroundings = surroundings;
  }

  /** Connects to a new browser page and loads the address, if need be after `open` has let the page go on to it. */
  async attach(session: CDPSession, url: string, open?: () => void): Promise<void> {
    this.session = session;
    this.arrived = false;
    this.crashed = false;
    this.loading = true;
    this.listen(session);
    const { script, frameScript, origin } = this.surroundings;
    if (frameScript && origin) {
      this.views = new Views({
        session,
        origin,
        frameScript,
        capture: area => this.capture(area),
        run: script => this.run(script),
        pressed: frameId => this.send(FRAME_PRESSED, frameId),
      });
    }
    const [{ frameTree }] = await Promise.all([
      session.send('Page.getFrameTree'),
      session.send('Page.enable'),
      script && session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
      this.views?.attach(),
      this.refreshPatterns(),
      ...(origin ? GRANTED : []).map(permission =>
        session.send('Browser.setPermission', { permission, setting: 'granted', origin }),
      ),
      ...DENIED.map(permission => session.send('Browser.setPermission', { permission, setting: 'denied' })),
    ]);
    this.mainFrame = frameTree.frame.id;
    this.home = url;
    this.tellColours();
    if (open) {
      const arrival = new Promise(resolve => {
        session.once('Page.frameNavigated', resolve);
        setTimeout(resolve, ARRIVAL_MS);
      });
      open();
      await arrival;
    }
    if (!this.arrived) await this.goHome();
  }

  /** Updates the patterns of requests that the browser pauses for us. */
  async refreshPatterns(): Promise<void> {
    const ofSchemes = this.surroundings.schemePatterns().map(urlPattern => ({ urlPattern }));
    const documents = { urlPattern: 'http*', resourceType: 'Document' as const };
    const patterns: Protocol.Fetch.RequestPattern[] = [...ofSchemes, documents];
    if (this.views?.isUsed) patterns.push({ ...documents, requestStage: 'Response' });
    await this.session?.send('Fetch.enable', { patterns });
  }

  detach(): void {
    this.session = undefined;
    this.views = undefined;
    // They report their end later, and until then everything sent to them is lost.
    this.sockets.clear();
  }

  send(channel: string, payload?: unknown): void {
    if (this.sockets.size === 0) return;
    try {
      const text = JSON.stringify([channel, payload]);
      for (const socket of this.sockets) socket.send(text);
    } catch (error) {
      console.error(`[Shell] The event "${channel}" could not be sent:`, error);
    }
  }

  async load(url: string): Promise<void> {
    const answer = await this.need().send('Page.navigate', { url });
    if (answer.errorText) throw new Error(`${url} could not be loaded: ${answer.errorText}`);
  }

  reload(): void {
    if (!this.session) this.surroundings.reopen();
    else if (this.arrived) this.tell('Page.reload', { ignoreCache: true });
    else this.tell('Page.navigate', { url: this.home });
  }

  /** Loads the window's page again. The user can stop a load with Escape, but has no button to repeat it. */
  private async goHome(): Promise<void> {
    let answer: Protocol.Page.NavigateResponse;
    do answer = await this.need().send('Page.navigate', { url: this.home });
    while (answer.errorText === BROKEN_OFF && this.surroundings.script && !this.arrived);
    if (answer.errorText && !this.arrived) throw new Error(`${this.home} could not be loaded: ${answer.errorText}`);
  }

  /** Sets whether the page takes the system for dark. */
  showDark(dark: boolean): void {
    this.systemIsDark = dark;
    this.tellColours();
  }

  devTools(): void {
    // The protocol's types lack this command.
    const browser = this.session?.connection();
    browser?.send('Target.openDevTools' as any, { targetId: this.mainFrame } as any).catch(error => {
      console.warn(`[Shell] This browser opens no developer tools by itself: ${error.message}`);
    });
  }

  async run(script: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.need().send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Runs a script that needs the focus. */
  async runFocused(script: string): Promise<void> {
    const focus = (enabled: boolean) => this.need().send('Emulation.setFocusEmulationEnabled', { enabled });
    await focus(true);
    try {
      await this.run(script);
    } finally {
      await focus(false);
    }
  }

  /** Returns the path of the `File` that the page has stored under this name. */
  async pathOfFile(name: string): Promise<string> {
    const session = this.need();
    const { result } = await session.send('Runtime.evaluate', { expression: `window[${JSON.stringify(name)}]` });
    if (!result.objectId) return '';
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId });
    return path;
  }

  async capture(area?: Rect): Promise<Uint8Array> {
    // With a clip, the whole visible window would jump at each picture.
    const taken = this.need().send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true });
    const answer = await Promise.race([taken, wait(CAPTURE_MS, undefined, { ref: false })]);
    if (!answer) throw new Error('The window shows nothing at the moment.');
    const picture = Buffer.from(answer.data, 'base64');
    return area ? cutPicture(picture, area, Number(await this.run('innerWidth'))) : picture;
  }

  async view(frameName: string, { guestScript }: { guestScript?: string } = {}): Promise<View> {
    if (!this.views) throw new Error('Only a window with a bridge can embed sites.');
    const view = await this.views.open(frameName, guestScript);
    await this.refreshPatterns();
    return view;
  }

  async forgetSites(what: 'cookies' | 'cache'): Promise<void> {
    await this.need().send(what === 'cookies' ? 'Network.clearBrowserCookies' : 'Network.clearBrowserCache');
  }

  async allowMicrophone(allowed: boolean): Promise<void> {
    const { origin } = this.surroundings;
    const setting = allowed ? 'granted' : 'denied';
    await this.need().send('Browser.setPermission', { permission: { name: 'microphone' }, setting, origin });
  }

  get linkedNow(): boolean {
    return this.sockets.size > 0;
  }

  linked(socket: WebSocket): void {
    this.sockets.add(socket);
    if (!this.loadedBeforeLink) return;
    this.loadedBeforeLink = false;
    this.finishLoading();
  }

  unlinked(socket: WebSocket): void {
    this.sockets.delete(socket);
  }

  async called(socket: WebSocket, [id, channel, args, holes]: CallMessage): Promise<void> {
    if (Array.isArray(holes)) fillHoles(args, holes);
    let text: string;
    try {
      text = JSON.stringify([id, await this.surroundings.answer(this, channel, args)]);
    } catch (error) {
      console.error(`[Shell] A call of "${channel}" failed:`, error);
      text = JSON.stringify([id, null, error instanceof Error ? error.message : String(error)]);
    }
    socket.send(text);
  }

  end(reason: string): void {
    this.loading = false;
    this.crashed = true;
    this.events.emit('ended', reason);
  }

  private tellColours(): void {
    if (this.systemIsDark === undefined) return;
    const features = [{ name: 'prefers-color-scheme', value: this.systemIsDark ? 'dark' : 'light' }];
    this.tell('Emulation.setEmulatedMedia', { features });
  }

  /** Ignores failures: they only mean that the page has been closed. */
  private tell<M extends Parameters<CDPSession['send']>[0]>(method: M, ...params: any[]): void {
    this.session?.send(method, ...(params as [any])).catch(() => undefined);
  }

  private need(): CDPSession {
    if (!this.session) throw new Error('The window has no page at the moment.');
    return this.session;
  }

  private listen(session: CDPSession): void {
    const isMain = (frameId: string) => frameId === this.mainFrame;

    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (isMain(frameId)) this.navigatingSince = performance.now();
    });
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (isMain(frameId)) this.navigatingSince = performance.now();
      const isInPlace = /sameDocument/i.test(navigationType);
      // Whether the window goes elsewhere is decided when it asks for the other page.
      if (isMain(frameId) && !isInPlace) return;
      this.events.emit('navigating', { isMainFrame: isMain(frameId), isInPlace });
    });
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (isMain(frameId)) this.loading = true;
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      // A stopped load would leave our page incomplete.
      if (isMain(frameId) && this.arrived && !this.complete && this.surroundings.script) this.reload();
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!isMain(frame.id) || isEmptyPage(frame.url)) return;
      this.url = frame.url;
      this.arrived = true;
      this.complete = false;
      this.crashed = false;
      this.navigatingSince = Number.NEGATIVE_INFINITY;
      if (frame.unreachableUrl)
        this.events.emit('failed', errorCode('ERR_FAILED'), `${frame.unreachableUrl} cannot be reached.`);
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isMain(frameId)) this.url = url;
    });
    session.on('Page.domContentEventFired', () => {
      if (!this.arrived) return;
      // Remove the empty page from the history, or Alt+Left would lead back to it.
      this.tell('Page.resetNavigationHistory');
      this.surroundings.ready();
    });
    session.on('Page.loadEventFired', () => {
      if (!this.arrived) return;
      this.complete = true;
      // The page counts as loaded once its socket is connected.
      if (this.surroundings.script && this.sockets.size === 0) this.loadedBeforeLink = true;
      else this.finishLoading();
    });
    session.on('Page.javascriptDialogOpening', dialog => this.answerDialog(dialog));
    session.on('Page.javascriptDialogClosed', ({ frameId }) => this.views?.answered(frameId));
    session.on('Inspector.targetCrashed', () => this.end('crashed'));
    session.on('Fetch.requestPaused', request => this.direct(session, request));
  }

  private finishLoading(): void {
    this.loading = false;
    // Without a user gesture, the browser closes pages without asking them.
    this.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    this.events.emit('loaded');
  }

  private answerDialog(dialog: Protocol.Page.JavascriptDialogOpeningEvent): void {
    const { type, frameId = this.mainFrame, hasBrowserHandler } = dialog;
    if (frameId !== this.mainFrame && this.views) {
      // The browser's own box asks the user for an embedded page, unless there is no screen.
      if (this.views.ask(dialog) && hasBrowserHandler && !isHeadless()) return;
      this.tell('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' });
      return;
    }
    const navigating = performance.now() - this.navigatingSince < NAVIGATION_MS;
    const stays = type === 'beforeunload' && !navigating && this.surroundings.closing();
    // Suppress the browser's dialogs: alerts are closed, questions answered with no.
    const accept = type === 'beforeunload' ? !stays : type === 'alert';
    this.tell('Page.handleJavaScriptDialog', { accept });
  }

  private direct(session: CDPSession, paused: Protocol.Fetch.RequestPausedEvent): void {
    const { requestId, request, frameId, responseStatusCode, responseErrorReason } = paused;
    if (this.views && frameId !== this.mainFrame && /^https?:/.test(request.url)) {
      this.views.direct(paused);
      return;
    }
    const isAnswered = responseStatusCode !== undefined || responseErrorReason !== undefined;
    const decision = decide(request.url, frameId === this.mainFrame, this.surroundings);
    // The navigation is cancelled, so the next question is about closing the window.
    if (frameId === this.mainFrame && decision !== 'go') this.navigatingSince = Number.NEGATIVE_INFINITY;
    if (frameId === this.mainFrame && decision === 'go' && !isAnswered) {
      this.events.emit('navigating', { isMainFrame: true, isInPlace: false });
    }
    carryOut(session, requestId, decision);
  }
}
