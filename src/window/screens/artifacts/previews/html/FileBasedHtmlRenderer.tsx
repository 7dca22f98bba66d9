import { useEffect, useRef, useState } from 'react';
import { FileInfoFallback } from '../frame/FileInfoFallback';
import { PreviewMessage } from '../frame/PreviewFrame';
import { messageOf } from '../frame/useLoaded';
import type { PreviewProps } from '../types';

/**
 * What a page may do, as in the browser tab: scripts and storage, but no new windows, and nothing to the window around
 * it. Without this a click could close or replace that.
 */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-downloads allow-pointer-lock';

/** A page as its author sees it, with all that lies beside it. */
export function FileBasedHtmlRenderer({ artifact }: PreviewProps) {
  const { content, contentVersion, filePath = '', title } = artifact;
  const { url, error } = usePreviewSession(filePath);
  const frame = useRef<HTMLIFrameElement>(null);
  const version = contentVersion ?? content;
  const lastVersion = useRef(version);

  useEffect(() => {
    if (lastVersion.current === version) return;
    lastVersion.current = version;
    if (frame.current && url) reload(frame.current, url);
  }, [version, url]);

  if (error) return <FileInfoFallback artifact={artifact} reason={error} />;
  if (!url) return <PreviewMessage>Loading...</PreviewMessage>;
  return <iframe ref={frame} src={url} title={title} sandbox={SANDBOX} className="size-full border-0 bg-white" />;
}

const FAILURE = 'Failed to create preview session';

/** The address under which a file and its neighbours are served, for as long as somebody looks at it. */
export function usePreviewSession(filePath: string): { url?: string; error?: string } {
  const [state, setState] = useState<{ url?: string; error?: string }>({});
  useEffect(() => {
    let isGone = false;
    let held: string | undefined;
    const destroy = (sessionId: string) => {
      window.desktopBridge.artifact.destroyPreviewSession(sessionId).catch(() => undefined);
    };
    const open = async () => {
      const answer = await window.desktopBridge.artifact.createPreviewSession(filePath);
      if (!answer?.success || !answer.url || !answer.sessionId) {
        throw new Error((answer?.success === false && answer.error) || FAILURE);
      }
      if (isGone) return destroy(answer.sessionId);
      held = answer.sessionId;
      setState({ url: answer.url });
    };
    open().catch(error => isGone || setState({ error: messageOf(error) || FAILURE }));
    return () => {
      isGone = true;
      setState({});
      if (held) destroy(held);
    };
  }, [filePath]);
  return state;
}

function reload(frame: HTMLIFrameElement, url: string): void {
  try {
    frame.contentWindow!.location.reload();
  } catch {
    // The page is of another origin, and can only be sent somewhere.
    const address = new URL(url);
    address.searchParams.set('_t', `${Date.now()}`);
    frame.src = address.href;
  }
}
