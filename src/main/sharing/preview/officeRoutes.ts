/*
 * Answers three routes below a session's office folder: a page, the script that draws slides and
 * the presentation itself. The browser loads the page first, which then requests the other two
 * from addresses that carry the session's token. Slides are drawn in the browser; the server only
 * sends the file as it is.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { escapeHtml } from '@shared/escapeHtml';
import { PREVIEW_HEADERS, refuse, sendFile } from './sendFile';

/**
 * The slash at the end is part of the name, because answer.ts cuts off exactly this length:
 * '__office_preview__/slides.js' leaves 'slides.js'.
 */
export const OFFICE_FOLDER = '__office_preview__/';
export const SLIDE_PAGE = `${OFFICE_FOLDER}index.html`;
/**
 * A fixed name for the session's file, so its real name and path do not appear in the address.
 */
const DECK = 'source.pptx';
const RENDERER = 'slides.js';

/**
 * Goes out with the page alone. 'unsafe-inline' is needed for the style and script written into
 * it, and only images may come from other hosts.
 */
const POLICY = [
  "default-src 'self'",
  "script-src 'self' 'unsafe-inline' 'unsafe-eval' blob:",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: http: https:",
  "font-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "connect-src 'self' data: blob:",
  "worker-src 'self' blob:",
].join('; ');

interface OfficeSession {
  sessionId: string;
  token: string;
  filePath: string;
}

/** Serves a page that displays a presentation, with its script and the file. */
export async function answerOfficeRoute(
  request: IncomingMessage,
  response: ServerResponse,
  session: OfficeSession,
  route: string,
  headers: Record<string, string>,
  slideScript: string,
): Promise<void> {
  // Routes are compared as whole names, so no part of the request becomes a path on the disk.
  if (route === DECK) return sendFile(request, response, session.filePath, headers);
  if (route === RENDERER) return sendFile(request, response, slideScript, headers);
  if (route !== 'index.html') return refuse(response, 404, 'Not Found');
  const page = buildSlidePage(session);
  // The length is counted in bytes, because the title can hold characters that take more than one:
  // 'é' takes two. The length of the string would then be too small and cut the page off.
  response.writeHead(200, {
    ...PREVIEW_HEADERS,
    ...headers,
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Length': Buffer.byteLength(page),
    'Content-Security-Policy': POLICY,
  });
  response.end(page);
}

function buildSlidePage({ sessionId, token, filePath }: OfficeSession): string {
  // A file name can contain & or <, which would otherwise be read as markup.
  const title = escapeHtml(path.basename(filePath));
  // The token is encoded because a plain + in a query is read as a space: 'a+b' is sent as
  // 'a%2Bb'.
  const addressOf = (route: string) => `/${sessionId}/${OFFICE_FOLDER}${route}?token=${encodeURIComponent(token)}`;
  // The renderer's script stands before the inline one, which needs window.slideRenderer at once.
  // The slides fit the window less 32 pixels of padding, between 320 and 1200: a window of 1000
  // gives 968, one of 2000 gives 1200. The status of the answer is checked by hand, because fetch
  // does not fail on a 403 or 404.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${title}</title>
<style>
  body { margin: 0; padding: 16px; background: #f3f4f6; font: 14px system-ui, sans-serif; }
  private status { padding: 24px; text-align: center; white-space: pre-line; color: #6b7280; }
  private status.error { color: #dc2626; }
  private slides { display: flex; flex-direction: column; align-items: center; gap: 16px; width: 100%; }
  private slides img { max-width: none; background: #fff; box-shadow: 0 1px 4px rgb(0 0 0 / 20%); }
</style>
<div id="status">Loading...</div>
<div id="slides"></div>
<script src="${addressOf(RENDERER)}"></script>
<script>
  const status = document.getElementById('status');
  const container = document.getElementById('slides');
  (async () => {
    if (!window.slideRenderer) throw new Error('The runtime of the slide renderer failed to load.');
    const answer = await fetch('${addressOf(DECK)}', { cache: 'no-store' });
    if (!answer.ok) throw new Error('failed to load PPTX: ' + answer.status + ' ' + answer.statusText);
    const bytes = await answer.arrayBuffer();
    container.replaceChildren();
    const width = Math.min(1200, Math.max(320, document.documentElement.clientWidth - 32));
    const previewer = window.slideRenderer.create(container, { width, mode: 'list' });
    addEventListener('pagehide', () => previewer.destroy());
    await previewer.render(bytes);
    status.remove();
  })().catch(error => {
    status.className = 'error';
    status.textContent = error && error.message ? error.message : String(error);
  });
</script>
</html>
`;
}
