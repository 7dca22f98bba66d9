import { createHash } from 'node:crypto';
import { HASH_NAVIGATION_SCRIPT } from '@shared/artifacts/hashNavigation';
import type { Shell } from '@shell/types';

type Headers = Record<string, string[]>;

/** Puts the policy on everything that a window gets from the program itself. `page` is the window's start page. */
export function applyContentSecurityPolicy(shell: Shell, page: string) {
  const policy = contentSecurityPolicy(inlineScriptHashes(`${page}<script>${HASH_NAVIGATION_SCRIPT}</script>`));
  shell.responseHeaders((_url, headers) => ({
    ...sanitizeResponseHeaders(headers),
    'Content-Security-Policy': [policy],
  }));
}

/** The policy of every page that the program shows itself. Views of other sites are frames, hence their wide source. */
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

/** Drops what cannot travel in a header. */
export function sanitizeResponseHeaders(headers: Headers | undefined): Headers {
  return Object.fromEntries(
    Object.entries(headers ?? {})
      .map(([name, values]) => [name, values.filter(value => /^[\0-\xff]*$/.test(value))] as const)
      .filter(([, values]) => values.length > 0),
  );
}

/** What a policy must name so that the scripts written into the page itself may run. */
export function inlineScriptHashes(html: string): string[] {
  return [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(
    ([, script]) => `sha256-${createHash('sha256').update(script!).digest('base64')}`,
  );
}
