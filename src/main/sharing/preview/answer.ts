import fs from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { answerOfficeRoute, OFFICE_FOLDER } from './officeRoutes';
import { refuse, sendFile } from './sendFile';

export interface PreviewSessionEntry {
  /** Ends with a separator. Nothing outside this directory is served. */
  rootDir: string;
  token: string;
  filePath: string;
  kind: 'html' | 'pptx';
}

const COOKIE = 'preview-token';
const ORIGIN = 'http://127.0.0.1';

/** Responds with a file of the session, or with an error. */
export async function answerPreviewRequest(
  request: IncomingMessage,
  response: ServerResponse,
  findSession: (sessionId: string) => PreviewSessionEntry | undefined,
  slideScript: string,
): Promise<void> {
  if (!request.url) return refuse(response, 400, 'Bad Request');
  const url = new URL(request.url, ORIGIN);
  const [sessionId, ...segments] = decodeURIComponent(url.pathname).split('/').filter(Boolean);
  if (!sessionId) return refuse(response, 404, 'Not Found');
  const session = findSession(sessionId);
  if (!session) return refuse(response, 404, 'Session Not Found');
  if (tokenOf(request, url) !== session.token) return refuse(response, 403, 'Forbidden');

  // Files loaded by a style sheet or a module don't have the token in their address, so it is also stored in a cookie.
  const headers = {
    'Set-Cookie': `${COOKIE}=${session.token}; Path=/${sessionId}/; HttpOnly; SameSite=None; Secure; Partitioned`,
  };
  const relative = segments.join('/') || path.basename(session.filePath);
  if (session.kind === 'pptx' && relative.startsWith(OFFICE_FOLDER)) {
    const route = relative.slice(OFFICE_FOLDER.length);
    return answerOfficeRoute(request, response, { ...session, sessionId }, route, headers, slideScript);
  }
  const file = path.resolve(session.rootDir, relative);
  if (!file.startsWith(session.rootDir)) return refuse(response, 403, 'Forbidden');
  const real = await fs.promises.realpath(file).catch(() => undefined);
  if (!real) return refuse(response, 404, 'Not Found');
  // Resolve links, because they can lead out of the directory.
  const realRoot = await fs.promises.realpath(session.rootDir);
  if (!isBelow(realRoot, real)) return refuse(response, 403, 'Forbidden');
  return sendFile(request, response, file, headers);
}

const isBelow = (folder: string, file: string) =>
  file === folder || file.startsWith(folder.endsWith(path.sep) ? folder : folder + path.sep);

function tokenOf({ headers }: IncomingMessage, url: URL): string | undefined {
  const { referer = '', cookie = '' } = headers;
  const ofPage = URL.canParse(referer) ? new URL(referer).searchParams.get('token') : undefined;
  const ofCookie = cookie
    .split(';')
    .map(pair => pair.trim().split('='))
    .find(([name]) => name === COOKIE)?.[1];
  return url.searchParams.get('token') || ofPage || ofCookie;
}
