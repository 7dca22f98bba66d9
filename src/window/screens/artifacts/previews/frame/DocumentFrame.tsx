import { safeDecode } from '@shared/url';
import { useIsDark } from '@window/widgets/text';
import { useEffect, useState } from 'react';

/**
 * Foreign styles could repaint the window, and pictures tell others that somebody looks. In here neither leaves the
 * frame, and nothing runs.
 */
const POLICY = "default-src 'none'; img-src data: blob:; font-src data: blob:; style-src 'unsafe-inline'";
const EMPTY_PAGE = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}"><style>html, body { margin: 0; background: transparent }</style><body>`;

interface DocumentFrameProps {
  title: string;
  /** Hands out the page to draw into, and takes it back at the end. */
  onPage(page: Document | null): void;
  className?: string;
}

/** A page of its own, inside the window, for documents that others have made. */
export function DocumentFrame({ title, onPage, className = 'size-full border-0' }: DocumentFrameProps) {
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const [page, setPage] = useState<Document | null>(null);
  const isDark = useIsDark();

  useEffect(() => {
    if (!frame || !page) return;
    const handOn = (event: KeyboardEvent) => handOnKey(event, frame);
    const onClick = (event: MouseEvent) => followLink(event, page);
    for (const type of ['keydown', 'keyup'] as const) page.addEventListener(type, handOn);
    page.addEventListener('click', onClick);
    page.addEventListener('auxclick', onClick);
    onPage(page);
    return () => onPage(null);
  }, [frame, page, onPage]);

  useEffect(() => {
    // Else the browser puts a sheet of the other appearance below the page.
    if (page) page.documentElement.style.colorScheme = isDark ? 'dark' : 'light';
  }, [page, isDark]);

  return (
    <iframe
      ref={setFrame}
      title={title}
      srcDoc={EMPTY_PAGE}
      sandbox="allow-same-origin"
      className={className}
      onLoad={event => setPage(event.currentTarget.contentDocument)}
    />
  );
}

/** Keys pressed in a frame stay there, shortcuts of the window too. */
function handOnKey(event: KeyboardEvent, frame: HTMLIFrameElement): void {
  const { key, code, location, repeat, ctrlKey, shiftKey, altKey, metaKey } = event;
  const copy = new KeyboardEvent(event.type, {
    ...{ key, code, location, repeat, ctrlKey, shiftKey, altKey, metaKey },
    ...{ bubbles: true, cancelable: true },
  });
  if (!frame.dispatchEvent(copy)) event.preventDefault();
}

/** Links lead to the browser, to the mail program or to another place of the page. */
function followLink(event: MouseEvent, page: Document): void {
  const link = (event.target as Element).closest?.('a');
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute('href') ?? '';
  if (/^(?:https?|mailto):/i.test(address)) void window.desktopBridge.shell.openExternal(address);
  else if (address.startsWith('#')) page.getElementById(safeDecode(address.slice(1)))?.scrollIntoView();
}
