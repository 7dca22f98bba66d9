/*
 * Finds addresses of this machine's web services in a text and builds an artifact for each.
 * Markdown links and bare addresses are gathered, trimmed, checked for a loopback host and listed
 * once by a normalized key. Directories named in the same text are attached to all of its services
 * alike.
 */
import type { Artifact } from '../../artifact';
import { ArtifactTypeValue } from '../../fileKinds';
import { normalizeLocalServiceUrlForDedup, trimLocalServiceUrl } from '../../localServiceUrl';
import { collectProjectDirectoryCandidatesFromText, selectBestProjectDirectoryCandidate } from './projectDirectories';

const MARKDOWN_LINK_RE = /\[([^\]\n]*)\]\(\s*<?(https?:[^)>\s]+)/gi;

/** In Chinese no blank follows an address, so it ends with the first sign outside ASCII. */
const LOCAL_SERVICE_URL_RE = /https?:\/\/(?:\[::1\]|[^\s"'`<>()[\]{}\u0080-\uffff]+)[^\s"'`<>()[\]{}\u0080-\uffff]*/gi;

/**
 * Compared with the host as URL reports it, in lower case and with brackets around IPv6. The
 * anchors keep out longer names that merely contain one of these.
 */
const LOOPBACK_HOST = /^(?:localhost|0\.0\.0\.0|\[::1\]|127(?:\.\d{1,3}){3})$/;

export function isLocalServiceUrl(text: string): boolean {
  const url = trimLocalServiceUrl(text);
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return /^https?:$/.test(protocol) && LOOPBACK_HOST.test(hostname);
}

export function buildLocalServiceTitle(url: string, linkText = ''): string {
  const title = linkText.trim();
  // Without usable link text the last part of the path is the title, so /admin/ gives "admin"; an
  // empty path gives the host with its port. A broken percent sequence falls back to the whole
  // address.
  if (title && !/^https?:\/\//i.test(title)) return title;
  try {
    const { pathname, host } = new URL(url);
    return decodeURIComponent(pathname.split('/').filter(Boolean).at(-1) ?? '') || host;
  } catch {
    return url;
  }
}

/** The web services of this machine that a text names, each once, with the projects that it may be about. */
export function parseLocalServiceUrlsFromText(
  text: string,
  messageId: string,
  sessionId: string,
  { projectDirectory: base }: { projectDirectory?: string } = {},
): Artifact[] {
  if (!/https?:/i.test(text)) return [];
  // Links come first because the second pattern finds their addresses again, and the first entry
  // for a key wins. The other way round, the titles would be lost.
  const named = [
    ...[...text.matchAll(MARKDOWN_LINK_RE)].map(([, title, url = '']) => ({ title, url })),
    ...[...text.matchAll(LOCAL_SERVICE_URL_RE)].map(([url]) => ({ title: undefined, url })),
  ];
  const services = new Map<string, { title?: string; url: string }>();
  for (const { title, url: raw } of named) {
    const url = trimLocalServiceUrl(raw);
    const key = normalizeLocalServiceUrlForDedup(url);
    if (isLocalServiceUrl(url) && !services.has(key)) services.set(key, { title, url });
  }
  if (services.size === 0) return [];

  const projectCandidates = collectProjectDirectoryCandidatesFromText(text, base, messageId);
  // Chosen by confidence here, while the list itself stays in the order of the finds.
  const projectDirectory = selectBestProjectDirectoryCandidate(projectCandidates)?.directory;
  return [...services.values()].map(({ title, url }, index) => ({
    id: `artifact-local-service-${messageId}-${index}`,
    messageId,
    sessionId,
    type: ArtifactTypeValue.LocalService,
    title: buildLocalServiceTitle(url, title),
    content: url,
    url,
    localService: {
      url,
      origin: new URL(url).origin.toLowerCase(),
      ...(projectDirectory && { projectDirectory }),
      ...(projectCandidates.length > 0 && { projectCandidates }),
    },
    createdAt: Date.now(),
  }));
}
