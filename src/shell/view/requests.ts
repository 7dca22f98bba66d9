import type { CDPSession, Protocol } from 'puppeteer-core';
import type { SiteCookies } from './cookies';
import { allowFraming, allowWindow, type Header, isDownload } from './framing';
import type { QuestionLimit } from './questionLimit';
import { isLocal, siteOf } from './sites';

type Paused = Protocol.Fetch.RequestPausedEvent;

/** The limit for pages whose headers are changed: they are held in memory. */
const MOST_BYTES = 64 << 20;
const PIECE_BYTES = 1 << 20;
const WITHOUT_PAGE = new Set([204, 205]);

/** What the requests of a view depend on. */
export interface RequestingView {
  frameId: string;
  /** The last page that arrived. */
  shownUrl: string;
  questions: QuestionLimit;
  isLeaving: boolean;
}

export interface RequestWorld {
  /** The session of the window's own page, which also has the first requests of its frames. */
  session: CDPSession;
  /** The origin of the window's own page. */
  origin: string;
  cookies: SiteCookies;
  /** Returns the view that shows this frame, or has it inside. */
  viewOf(frameId: string): RequestingView | undefined;
  shownUrls(): string[];
}

/** Decides about the requests of all frames of a window. */
export class FrameRequests {
  private readonly world: RequestWorld;

  constructor(world: RequestWorld) {
    this.world = world;
  }

  /** Starts to pause the requests of a frame with a session of its own. */
  async watch(session: CDPSession, frameId: string): Promise<void> {
    session.on('Fetch.requestPaused', paused => this.direct(session, paused));
    session.on('Fetch.authRequired', required => this.answerPasswordRequest(session, required));
    await this.choosePatterns(session, this.world.viewOf(frameId)?.shownUrl ?? '');
  }

  /** Lets a paused request of a frame go on, changed or not. */
  direct(session: CDPSession, paused: Paused): void {
    this.decide(session, paused).catch(() => {
      // The page may have given it up.
      session.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }).catch(() => undefined);
    });
  }

  private async decide(session: CDPSession, paused: Paused): Promise<unknown> {
    const { requestId, request, frameId, resourceType, responseStatusCode, responseErrorReason } = paused;
    const goOn = () => session.send('Fetch.continueRequest', { requestId });
    if (resourceType !== 'Document') return goOn();
    const view = this.world.viewOf(frameId);
    const isOwnPage = view?.frameId === frameId;
    if (responseStatusCode === undefined && responseErrorReason === undefined) {
      // From there, a page could reach the bridge.
      if (new URL(request.url).host === new URL(this.world.origin).host) {
        return session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
      }
      if (!isOwnPage || request.method !== 'GET') return goOn();
      const cookie = await this.world.cookies.headerFor(request.url);
      const { Cookie: _own, ...headers } = request.headers;
      return session.send('Fetch.continueRequest', {
        requestId,
        headers: Object.entries({ ...headers, ...(cookie && { Cookie: cookie }) }).map(([name, value]) => ({
          name,
          value,
        })),
      });
    }

    view?.questions.answered();
    const { responseHeaders = [] } = paused;
    if (!view || responseErrorReason || !isPage(responseStatusCode!, responseHeaders)) return goOn();
    if (isOwnPage) await this.welcome(session, view, request.url);
    const headers = isOwnPage ? allowFraming(responseHeaders) : allowWindow(responseHeaders, this.world.origin);
    if (!headers) return goOn();
    const body = await readBody(session, requestId);
    return session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode!,
      // The body is already decoded.
      responseHeaders: headers.filter(({ name }) => !/^content-(encoding|length)$/i.test(name)),
      body: body.toString('base64'),
    });
  }

  /** Prepares for a page before its first script runs. */
  private async welcome(session: CDPSession, view: RequestingView, url: string): Promise<void> {
    view.shownUrl = url;
    await Promise.all([
      this.world.cookies.show(new Set(this.world.shownUrls().map(siteOf))),
      // The window's own requests are none of our business. A frame with a new session chooses when it gets that.
      session !== this.world.session && this.choosePatterns(session, url),
    ]);
  }

  /**
   * Any request can bring up the browser's sign-in box over the window, so all are watched. For pages of this machine
   * that would cost time at each of their many modules.
   */
  private async choosePatterns(session: CDPSession, url: string): Promise<void> {
    const documents = { urlPattern: 'http*', resourceType: 'Document' as const };
    const answers = { ...documents, requestStage: 'Response' as const };
    const isForeign = /^http/.test(url) && !isLocal(url);
    await session.send('Fetch.enable', {
      patterns: [isForeign ? { urlPattern: 'http*' } : documents, answers],
      handleAuthRequests: isForeign,
    });
  }

  private answerPasswordRequest(session: CDPSession, required: Protocol.Fetch.AuthRequiredEvent): void {
    const { requestId, frameId, resourceType, authChallenge } = required;
    const view = this.world.viewOf(frameId);
    const isOwnPage = resourceType === 'Document' && view?.frameId === frameId;
    const mayAsk = authChallenge.source === 'Proxy' || (isOwnPage && (view.isLeaving || view.questions.ask()));
    const response = mayAsk ? 'Default' : 'CancelAuth';
    session.send('Fetch.continueWithAuth', { requestId, authChallengeResponse: { response } }).catch(() => undefined);
  }
}

function isPage(status: number, headers: Header[]): boolean {
  const isRedirect = status >= 300 && status < 400;
  return !isRedirect && !WITHOUT_PAGE.has(status) && !isDownload(headers);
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
