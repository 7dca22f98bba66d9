import { type MainBridge, sendTo } from '@main/bridge';
import { type WebViewHappening, type WebViewMessage, webView } from '@shared/artifacts/bridge';
import { ArtifactBrowserPartition } from '@shared/artifacts/constants';
import type { Off, Page, View } from '@shell/types';

const SHOWN_SCHEMES = ['http:', 'https:', 'about:'];

interface Attached {
  view: View;
  offs: Off[];
}

/** Controls frames that show other sites. A frame is identified by its name. The guest script runs in each of them. */
export function registerWebViewRequests(
  { answerFrom, handleFrom }: MainBridge,
  readGuestScript: () => Promise<string>,
): void {
  const pages = new WeakMap<Page, Map<string, Attached>>();

  const viewsOf = (page: Page) => {
    let views = pages.get(page);
    if (!views) {
      views = new Map();
      pages.set(page, views);
      // The frames disappear with their document.
      page.on('navigating', ({ isMainFrame, isInPlace }) => {
        if (isMainFrame && !isInPlace) for (const frame of [...pages.get(page)!.keys()]) detach(page, frame);
      });
    }
    return views;
  };

  const detach = (page: Page, frame: string) => {
    for (const off of viewsOf(page).get(frame)?.offs ?? []) off();
    viewsOf(page).delete(frame);
  };

  const shown = (page: Page, frame: string) => viewsOf(page).get(frame)?.view;

  const required = (page: Page, frame: string) => {
    const view = shown(page, frame);
    if (!view) throw new Error(`There is no embedded page "${frame}".`);
    return view;
  };

  handleFrom(webView.attach, 'The embedded page could not be attached', async (page, frame) => {
    const guestScript = await readGuestScript();
    const view = await page.view(frame, { guestScript, partition: ArtifactBrowserPartition.Default });
    detach(page, frame);
    viewsOf(page).set(frame, { view, offs: forwardEvents(view, frame, page) });
  });
  handleFrom(webView.detach, 'The embedded page did not answer', detach);
  handleFrom(webView.load, 'The embedded page did not answer', (page, frame, url) => {
    const view = required(page, frame);
    if (!URL.canParse(url) || !SHOWN_SCHEMES.includes(new URL(url).protocol)) {
      throw new Error('Only web addresses can be shown here.');
    }
    return view.load(url);
  });
  handleFrom(webView.capture, 'The embedded page did not answer', async (page, frame) => {
    const picture = Buffer.from(await required(page, frame).capture());
    return { dataUrl: `data:image/png;base64,${picture.toString('base64')}` };
  });
  answerFrom(webView.reload, (page, frame) => shown(page, frame)?.reload());
  answerFrom(webView.go, (page, frame, steps) => shown(page, frame)?.go(steps));
  answerFrom(webView.stop, (page, frame) => shown(page, frame)?.stop());
  answerFrom(webView.zoom, (page, frame, factor) => shown(page, frame)?.zoom(factor));
  answerFrom(webView.send, (page, frame, message) => shown(page, frame)?.send(message));
}

function forwardEvents(view: View, frame: string, page: Page): Off[] {
  const send = (event: WebViewHappening) => sendTo(page, webView.onEvent, { frame, ...event });
  return [
    view.on('started', () => send({ type: 'started' })),
    view.on('stopped', () => send({ type: 'stopped' })),
    view.on('ready', () => send({ type: 'ready' })),
    view.on('failed', code => send({ type: 'failed', code })),
    view.on('title', title => send({ type: 'title', title })),
    view.on('navigated', (url, inPage) => send({ type: 'navigated', url, inPage })),
    view.on('history', () => {
      const { canGoBack, canGoForward } = view;
      send({ type: 'history', canGoBack, canGoForward });
    }),
    view.on('message', message => send({ type: 'message', message: message as WebViewMessage })),
  ];
}
