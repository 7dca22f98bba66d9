/*
 * Manages the embedded views that a page asks for by frame name. Attaching creates or fetches a
 * view, keeps it with its event subscriptions and sends its events to the page as `webView:event`;
 * later requests find the view by the same name. Entries are kept per page, so equal frame names
 * in two pages do not meet. A frame has to be attached before the other actions work on it, except
 * for detaching, which does nothing for an unknown name.
 */
import { failure } from '@main/ground/failure';
import type { WebViewEvent } from '@shared/artifacts/bridge';
import type { Off, Page, View } from '@shell/types';
import type { MainBridge } from '../../bridge';

/** Cookies and storage of the sites that the in-app browser shows. Pages cannot choose another place. */
const ARTIFACT_BROWSER_PARTITION = 'persist:crubel-artifact-browser';
const SHOWN_SCHEMES = ['http:', 'https:', 'about:'];

/**
 * `offs` holds the functions that end the subscriptions on `view`; they have to be called before
 * the entry is dropped, or the old events would go on reaching the page.
 */
interface Attached {
  view: View;
  offs: Off[];
}

/** Frames of a window that show other sites, each under its frame's name. `guestScript` runs in every one of them. */
export function registerWebViewRequests({ registerHandler }: MainBridge, guestScript?: string) {
  // Weak keys let a closed page and its frames be collected without any clean-up here.
  const pages = new WeakMap<Page, Map<string, Attached>>();

  const viewsOf = (page: Page) => {
    let views = pages.get(page);
    if (!views) {
      views = new Map();
      // The map is stored and the listener added only on a page's first use, so a page has one
      // listener however many frames it shows.
      pages.set(page, views);
      // The frames go with the document that held them.
      page.on('navigating', ({ isMainFrame, isInPlace }) => {
        // Frames inside the page and moves within the same document leave the views alone. The
        // names are copied first because `detach` deletes from the map that is being walked.
        if (isMainFrame && !isInPlace) for (const frame of [...pages.get(page)!.keys()]) detach(page, frame);
      });
    }
    return views;
  };

  // Ends the subscriptions and forgets the entry; the view itself is not closed here. An unknown
  // frame has no `offs`, so the call is harmless before a first attach.
  const detach = (page: Page, frame: string) => {
    for (const off of viewsOf(page).get(frame)?.offs ?? []) off();
    viewsOf(page).delete(frame);
  };

  // Wraps an action so that it receives the view instead of the frame name, and so that a throw or
  // rejection becomes a failure result.
  const register = (channel: string, act: (view: View, argument: any) => unknown) =>
    registerHandler(channel, async ({ sender }: { sender: Page }, frame, argument) => {
      try {
        const attached = viewsOf(sender).get(frame);
        if (!attached) throw new Error(`There is no embedded page "${frame}".`);
        // An action that returns nothing yields plain `success: true`; an object such as `{
        // dataUrl }` is merged into the answer.
        return { success: true, ...((await act(attached.view, argument)) ?? {}) };
      } catch (error) {
        return failure(error, 'The embedded page did not answer');
      }
    });

  registerHandler('webView:attach', async ({ sender }: { sender: Page }, frame) => {
    try {
      const view = await sender.view(frame, { guestScript, partition: ARTIFACT_BROWSER_PARTITION });
      // Runs after the view has been obtained, so a failed attach leaves the earlier entry
      // working, and before the new subscriptions, so a frame attached twice does not report each
      // event twice.
      detach(sender, frame);
      viewsOf(sender).set(frame, { view, offs: forwardEvents(view, frame, sender) });
      return { success: true };
    } catch (error) {
      return failure(error, 'The embedded page could not be attached');
    }
  });
  registerHandler('webView:detach', ({ sender }: { sender: Page }, frame) => {
    detach(sender, frame);
    return { success: true };
  });
  register('webView:load', (view, url) => {
    if (!URL.canParse(url) || !SHOWN_SCHEMES.includes(new URL(url).protocol)) {
      throw new Error('Only web addresses can be shown here.');
    }
    return view.load(url);
  });
  register('webView:reload', view => view.reload());
  register('webView:stop', view => view.stop());
  register('webView:zoom', (view, factor) => view.zoom(factor));
  register('webView:send', (view, message) => view.send(message));
  register('webView:capture', async view => {
    const picture = Buffer.from(await view.capture());
    return { dataUrl: `data:image/png;base64,${picture.toString('base64')}` };
  });
}

/**
 * Adds the frame's name to each event, since all views of a page share one channel. The caller has
 * to keep the returned functions to end the forwarding.
 */
function forwardEvents(view: View, frame: string, page: Page): Off[] {
  const send = (event: { type: WebViewEvent['type'] } & Record<string, unknown>) =>
    page.send('webView:event', { frame, ...event });
  return [
    view.on('started', () => send({ type: 'started' })),
    view.on('stopped', () => send({ type: 'stopped' })),
    view.on('ready', () => send({ type: 'ready' })),
    view.on('failed', code => send({ type: 'failed', code })),
    view.on('title', title => send({ type: 'title', title })),
    view.on('navigated', (url, inPage) => send({ type: 'navigated', url, inPage })),
    view.on('message', message => send({ type: 'message', message })),
  ];
}
