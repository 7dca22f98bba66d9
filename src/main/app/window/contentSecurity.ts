import { inlineScriptHashes } from '@main/ground/inlineScripts';
import { HASH_NAVIGATION_SCRIPT } from '@shared/artifacts/hashNavigation';
import type { Shell } from '@shell/types';

type Headers = Record<string, string[]>;

/** Adds the policy to all pages that the program itself serves. `page` is the window's start page. */
export function applyContentSecurityPolicy(shell: Shell, page: string) {
  const policy = contentSecurityPolicy(inlineScriptHashes(`${page}<script>${HASH_NAVIGATION_SCRIPT}</script>`));
  shell.responseHeaders((_url, headers) => ({
    ...sanitizeResponseHeaders(headers),
    'Content-Security-Policy': [policy],
  }));
}

/** The policy for the program's own pages. Embedded sites are frames, so any frame source is allowed. */
export function contentSecurityPolicy(inlineScriptHashes: readonly string[]): string {
  return [
    "default-src 'self'",
    ["script-src 'self'", ...inlineScriptHashes.map(hash => `'${hash}'`)].join(' '),
    "style-src 'self' 'unsafe-inline' https:",
    "img-src 'self' data: blob: https: http: localfile: crubel-skin:",
    'connect-src *',
    "font-src 'self' data: blob: https:",
    "media-src 'self' data: blob: file: https: http: localfile:",
    "worker-src 'self' blob:",
    "frame-src 'self' file: http://127.0.0.1:* http: https:",
  ].join('; ');
}

/** Removes invalid headers. */
export function sanitizeResponseHeaders(headers: Headers | undefined): Headers {
  return Object.fromEntries(
    Object.entries(headers ?? {})
      .map(([name, values]) => [name, values.filter(value => /^[\0-\xff]*$/.test(value))] as const)
      .filter(([, values]) => values.length > 0),
  );
}
