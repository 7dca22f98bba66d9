/*
 * Connects a named frame to the desktop bridge for as long as the component is mounted, and turns
 * the bridge's events into loading and history state. One effect attaches the frame and listens;
 * the other loads the address once attaching has succeeded. They share the shown ref, which stops
 * an address the page reached by itself from being loaded a second time.
 */
import type { WebViewEvent } from '@shared/artifacts/bridge';
import { useEffect, useRef, useState } from 'react';

interface WebViewState {
  isReady: boolean;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}

const AT_REST: WebViewState = { isReady: false, isLoading: false, canGoBack: false, canGoForward: false };

/** Lets a frame of the window show other sites, and keeps the given address loaded in it. */
export function useWebView(frame: string, url: string, onEvent: (event: WebViewEvent) => void): WebViewState {
  const [state, setState] = useState(AT_REST);
  const latest = useRef(onEvent);
  // The listener reads the newest callback from the ref, so a changed onEvent does not detach and
  // attach the frame again.
  latest.current = onEvent;
  /** What the page shows or was asked to show. */
  const shown = useRef('');

  useEffect(() => {
    const { webView } = window.desktopBridge;
    const change = (part: Partial<WebViewState>) => setState(known => ({ ...known, ...part }));
    // Listening starts before attaching, so that events caused by attaching are not missed. The
    // bridge reports on other frames as well, hence the check of the name.
    const off = webView.onEvent(event => {
      if (event.frame !== frame) return;
      if (event.type === 'started') change({ isLoading: true });
      else if (event.type === 'stopped' || event.type === 'failed') change({ isLoading: false });
      else if (event.type === 'history') change({ canGoBack: event.canGoBack, canGoForward: event.canGoForward });
      else if (event.type === 'navigated') shown.current = event.url;
      latest.current(event);
    });
    webView.attach(frame).then(answer => {
      if (answer.success) change({ isReady: true });
      else console.error('[Browser] the page could not be attached:', answer.error);
    });
    return () => {
      off();
      void webView.detach(frame);
    };
  }, [frame]);

  useEffect(() => {
    // An address given before the frame is ready waits here; isReady is a dependency, so the
    // effect runs again and loads it then.
    if (!url || !state.isReady || shown.current === url) return;
    shown.current = url;
    setState(known => ({ ...known, isLoading: true }));
    window.desktopBridge.webView.load(frame, url).then(answer => {
      // A newer load has taken the place of this one.
      if (answer.success || /ERR_ABORTED|\(-3\)/.test(answer.error) || shown.current !== url) return;
      // A failed address must not count as shown, or a later run with the same url would skip it.
      shown.current = '';
      setState(known => ({ ...known, isLoading: false }));
    });
  }, [frame, url, state.isReady]);
  return state;
}
