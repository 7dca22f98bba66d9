import { inlineScriptHashes } from '@main/ground/inlineScripts';
import { HASH_NAVIGATION_SCRIPT } from '@shared/artifacts/hashNavigation';

/** Headers of every answer. The scripts of the served page may run, and the one that it adds to previews. */
export function securityHeaders(page: string): Record<string, string> {
  const hashes = inlineScriptHashes(`${page}<script>${HASH_NAVIGATION_SCRIPT}</script>`);
  const policy = [
    "default-src 'self'",
    "img-src 'self' data: blob:",
    "style-src 'self' 'unsafe-inline'",
    ["script-src 'self'", ...hashes.map(hash => `'${hash}'`)].join(' '),
    "font-src 'self' data:",
    "connect-src 'self' ws://127.0.0.1:*",
    "frame-src 'self' blob: data: http://127.0.0.1:*",
    "media-src 'self' blob: data: http://127.0.0.1:*",
    "frame-ancestors 'none'",
    "base-uri 'self'",
  ];
  return {
    'X-Content-Type-Options': 'nosniff',
    'X-Frame-Options': 'DENY',
    'Referrer-Policy': 'no-referrer',
    'Content-Security-Policy': policy.join('; '),
  };
}
