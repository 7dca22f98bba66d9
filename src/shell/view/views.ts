import type { CDPSession, Protocol } from 'puppeteer-core';
import type { View } from '../types';
import { keepCookies, watchNetwork } from './cookies';
import { type Embedder, FrameView } from './view';

/**
 * The rights of an embedded site. It can't navigate or close the window, open others or ask the user to stay, because
 * the browser would apply that to our whole window.
 */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-downloads allow-pointer-lock';

/** Keeps the views of one page and the sessions of its frames. */
export class Views {
  private embedder: Embedder;
  private views = new Map<string, FrameView>();
  private sessions = new Map<string, CDPSession>();
  private attached: Promise<void> | undefined;
  private watching = false;

  constructor(embedder: Embedder) {
    this.embedder = embedder;
  }

  async open(name: string, guestScript: string | undefined): Promise<View> {
    this.attached ??= this.attach();
    await this.attached;
    const frameId = await this.findFrame(name);
    const known = this.views.get(frameId);
    if (known) return known;
    const view = new FrameView(frameId, name, this.embedder, guestScript);
    this.views.set(frameId, view);
    view.on('stopped', () => this.watchFirstPages());
    const session = this.sessions.get(frameId);
    if (session) await view.enter(session);
    else await this.watchFirstPages();
    return view;
  }

  /** Handles requests of frames that have no session yet. */
  admit(paused: Protocol.Fetch.RequestPausedEvent): boolean {
    return this.views.get(paused.frameId)?.admit(this.embedder.session, paused) ?? false;
  }

  private async attach(): Promise<void> {
    const { session } = this.embedder;
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const own = session.connection()?.session(sessionId);
      if (own) this.meet(targetInfo.targetId, own);
    });
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason !== 'remove' || !this.views.delete(frameId)) return;
      this.watchFirstPages();
    });
    session.on('Target.detachedFromTarget', ({ targetId }) => {
      if (!targetId) return;
      this.sessions.delete(targetId);
      this.watchFirstPages();
    });
    keepCookies(session, frameId => this.views.has(frameId));
    await session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    });
  }

  /**
   * Watches the requests of views that have no session yet. Stops as soon as possible, because the browser would also
   * send us a copy of all bridge traffic.
   */
  private async watchFirstPages(): Promise<void> {
    const isNeeded = [...this.views.keys()].some(frameId => !this.sessions.has(frameId));
    if (isNeeded === this.watching) return;
    this.watching = isNeeded;
    const { session } = this.embedder;
    await (isNeeded ? watchNetwork(session) : session.send('Network.disable')).catch(() => undefined);
  }

  /** Called when a frame gets its session. It is paused until we resume it. */
  private meet(frameId: string, session: CDPSession): void {
    this.sessions.set(frameId, session);
    // Sent together, so that the guest script runs before the page's own scripts.
    this.views
      .get(frameId)
      ?.enter(session)
      .catch(() => undefined);
    session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
  }

  private async findFrame(name: string): Promise<string> {
    const { session } = this.embedder;
    const expression = `(frame => {
      if (frame) frame.sandbox = ${JSON.stringify(SANDBOX)};
      return frame;
    })(document.getElementsByName(${JSON.stringify(name)})[0])`;
    const { result } = await session.send('Runtime.evaluate', { expression });
    if (!result.objectId) throw new Error(`The page has no frame "${name}".`);
    const { node } = await session.send('DOM.describeNode', { objectId: result.objectId });
    if (!node.frameId) throw new Error(`"${name}" is no frame.`);
    return node.frameId;
  }
}
