import type { CDPSession, Protocol } from 'puppeteer-core';
import type { View } from '../types';
import { SiteCookies, watchNetwork } from './cookies';
import { FOREIGN_FRAME, FRAME_BINDING, FRAME_WORLD, FrameReport } from './frameKeys';
import { FrameRequests } from './requests';
import { type Embedder, FrameView } from './view';

/**
 * The rights of an embedded site. It can't navigate or close the window, or open others, because the browser would
 * apply that to our whole window.
 */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock';

export interface FrameWorld extends Embedder {
  /** Runs in every frame, isolated from the page's scripts and before them. */
  frameScript: string;
  /** Called when the user has pressed a mouse button in a frame of the window's page, or in one within it. */
  pressed(frameId: string): void;
}

/** Keeps the views of one page, and the sessions of all its frames. */
export class Views {
  private readonly world: FrameWorld;
  private readonly views = new Map<string, FrameView>();
  private readonly sessions = new Map<string, CDPSession>();
  /** The frame around each frame inside a view. */
  private readonly parents = new Map<string, string>();
  private readonly cookies: SiteCookies;
  private readonly requests: FrameRequests;
  private watching = false;

  constructor(world: FrameWorld) {
    this.world = world;
    this.cookies = new SiteCookies(world.session);
    this.requests = new FrameRequests({
      session: world.session,
      origin: world.origin,
      cookies: this.cookies,
      viewOf: frameId => this.viewOf(frameId),
      shownUrls: () => [...this.views.values()].map(view => view.shownUrl),
    });
  }

  /** Called before the window's page is loaded. */
  async attach(): Promise<void> {
    const { session } = this.world;
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason !== 'remove' || !this.views.delete(frameId)) return;
      this.watchFirstPages();
    });
    this.cookies.watch(
      session,
      frameId => this.views.has(frameId),
      () => '',
    );
    await this.follow(session, '');
  }

  get isUsed(): boolean {
    return this.views.size > 0;
  }

  async open(name: string, guestScript: string | undefined): Promise<View> {
    const frameId = await this.findFrame(name);
    const known = this.views.get(frameId);
    if (known) return known;
    const view = new FrameView(frameId, name, this.world, { cookies: this.cookies, guestScript });
    this.views.set(frameId, view);
    view.on('stopped', () => this.watchFirstPages());
    const session = this.sessions.get(frameId);
    if (session) await view.enter(session);
    else await this.watchFirstPages();
    return view;
  }

  /** Handles a request of a frame that has no session yet. */
  direct(paused: Protocol.Fetch.RequestPausedEvent): void {
    this.requests.direct(this.world.session, paused);
  }

  /** Handles a question of a frame's page. Returns whether the user may answer it. */
  ask({ frameId, type }: Protocol.Page.JavascriptDialogOpeningEvent): boolean {
    if (type === 'beforeunload') return false;
    const view = this.viewOf(frameId);
    if (!view) return true;
    if (view.isLeaving) return false;
    const mayAsk = view.questions.ask();
    if (view.questions.isEndless) view.load('about:blank').catch(() => undefined);
    return mayAsk;
  }

  answered(frameId: string): void {
    this.viewOf(frameId)?.questions.answered();
  }

  private viewOf(frameId: string): FrameView | undefined {
    let id: string | undefined = frameId;
    while (id && !this.views.has(id)) id = this.parents.get(id);
    return id ? this.views.get(id) : undefined;
  }

  /**
   * Watches the requests of views that have no session yet. Stops as soon as possible, because the browser would also
   * send us a copy of all bridge traffic.
   */
  private async watchFirstPages(): Promise<void> {
    const isNeeded = [...this.views.keys()].some(frameId => !this.sessions.has(frameId));
    if (isNeeded === this.watching) return;
    this.watching = isNeeded;
    const { session } = this.world;
    await (isNeeded ? watchNetwork(session) : session.send('Network.disable')).catch(() => undefined);
  }

  /** Prepares a session for the frames that it shows, and for those inside that will get their own. */
  private async follow(session: CDPSession, ownFrame: string): Promise<void> {
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const inner = session.connection()?.session(sessionId);
      if (!inner) return;
      this.parents.set(targetInfo.targetId, ownFrame);
      if (!ownFrame) this.mark(targetInfo.targetId, true);
      this.meet(targetInfo.targetId, inner);
    });
    session.on('Target.detachedFromTarget', ({ targetId }) => {
      if (!targetId) return;
      this.sessions.delete(targetId);
      this.parents.delete(targetId);
      if (!ownFrame) this.mark(targetId, false);
      this.watchFirstPages();
    });
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      if (ownFrame) this.parents.set(frameId, parentFrameId);
    });
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === FRAME_BINDING) this.hear(ownFrame, payload);
    });
    await Promise.all([
      session.send('Page.enable'),
      // Calls of bindings are only told with it. For the window's own page it would keep everything that is logged.
      ownFrame && session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: FRAME_BINDING, executionContextName: FRAME_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (window !== top) {${this.world.frameScript}}`,
        worldName: FRAME_WORLD,
      }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ]);
  }

  /** Called when a frame gets its session. It is paused until we resume it. */
  private meet(frameId: string, session: CDPSession): void {
    this.sessions.set(frameId, session);
    // Sent together, so that our scripts run before the page's own. The order of the scripts stays, too.
    const steps = [this.follow(session, frameId), this.requests.watch(session, frameId)];
    const view = this.views.get(frameId);
    if (view) steps.push(view.enter(session));
    for (const step of steps) step.catch(() => undefined);
    session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
  }

  /** Tells the window's page which of its frames show foreign pages. */
  private async mark(frameId: string, isForeign: boolean): Promise<void> {
    const { session } = this.world;
    try {
      const { backendNodeId } = await session.send('DOM.getFrameOwner', { frameId });
      const { object } = await session.send('DOM.resolveNode', { backendNodeId });
      await session.send('Runtime.callFunctionOn', {
        objectId: object.objectId!,
        functionDeclaration: isForeign
          ? `function (frameId) { this.setAttribute('${FOREIGN_FRAME}', frameId); }`
          : `function () { this.removeAttribute('${FOREIGN_FRAME}'); }`,
        arguments: [{ value: frameId }],
      });
      await session.send('Runtime.releaseObject', { objectId: object.objectId! });
    } catch {
      // The frame is gone already.
    }
  }

  private outermost(frameId: string): string {
    const parent = this.parents.get(frameId);
    return parent ? this.outermost(parent) : frameId;
  }

  private hear(frameId: string, report: string): void {
    const { Pressed, Reload, Back, Forward } = FrameReport;
    const view = this.viewOf(frameId);
    if (report === Pressed) this.world.pressed(this.outermost(frameId));
    else if (report === Reload) view?.reload();
    else if (report === Back) view?.go(-1);
    else if (report === Forward) view?.go(1);
  }

  private async findFrame(name: string): Promise<string> {
    const { session } = this.world;
    const expression = `(frame => {
      if (!frame) return frame;
      frame.sandbox = ${JSON.stringify(SANDBOX)};
      frame.allow = 'clipboard-write *';
      return frame;
    })(document.getElementsByName(${JSON.stringify(name)})[0])`;
    const { result } = await session.send('Runtime.evaluate', { expression });
    if (!result.objectId) throw new Error(`The page has no frame "${name}".`);
    const { node } = await session.send('DOM.describeNode', { objectId: result.objectId });
    if (!node.frameId) throw new Error(`"${name}" is no frame.`);
    return node.frameId;
  }
}
