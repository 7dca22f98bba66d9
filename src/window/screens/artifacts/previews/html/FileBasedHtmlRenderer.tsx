import { useEffect, useId, useRef } from 'react';
import { FileInfoFallback } from '../frame/FileInfoFallback';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useFileVersion } from '../frame/useFileVersion';
import type { PreviewProps } from '../types';
import { usePreviewSession } from './usePreviewSession';

/**
 * What a page may do, as in the browser tab: scripts and storage, but no new windows, and nothing to the window around
 * it. Without this a click could close or replace that.
 */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-downloads allow-pointer-lock';

/** A page as its author sees it, with all that lies beside it. */
export function FileBasedHtmlRenderer({ artifact }: PreviewProps) {
  const file = useFileVersion(artifact);
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {version => <Page artifact={artifact} version={version} />}
    </PreviewFrame>
  );
}

function Page({ artifact, version }: PreviewProps & { version: number }) {
  const { url, error } = usePreviewSession(artifact.filePath ?? '');
  const frame = useRef<HTMLIFrameElement>(null);
  const name = useId();
  const lastVersion = useRef(version);

  useEffect(() => {
    if (lastVersion.current === version) return;
    lastVersion.current = version;
    if (frame.current && url) void reload(frame.current, url);
  }, [version, url]);

  if (error) return <FileInfoFallback artifact={artifact} reason={error} />;
  if (!url) return <PreviewMessage>Loading...</PreviewMessage>;
  return (
    <iframe
      ref={frame}
      name={name}
      src={url}
      title={artifact.title}
      sandbox={SANDBOX}
      className="size-full border-0 bg-white"
    />
  );
}

/** Through the shell the reader stays at the same place of the page. A paired browser has no such shell. */
async function reload(frame: HTMLIFrameElement, url: string): Promise<void> {
  const { webView } = window.desktopBridge;
  const answer = await webView?.attach(frame.name).catch(() => undefined);
  if (answer?.success) {
    webView.reload(frame.name);
    void webView.detach(frame.name);
    return;
  }
  const address = new URL(url);
  address.searchParams.set('_t', `${Date.now()}`);
  frame.src = address.href;
}
