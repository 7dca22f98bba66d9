/*
 * Checks which inline scripts the policy admits and which header values survive.
 */
import { inlineScriptHashes } from '@main/ground/inlineScripts';
import { expect, test } from 'vitest';
import { contentSecurityPolicy, sanitizeResponseHeaders } from './contentSecurity';

test('the inline scripts of the page, and no others, may run', () => {
  // Three scripts give two hashes: the one with `src` has no inline code, while a single line
  // break already counts as code.
  const page = '<script>alert(1)</script><script type="module" src="./a.js"></script><script>\n</script>';
  const hashes = inlineScriptHashes(page);
  expect(hashes).toEqual([
    'sha256-bhHHL3z2vDgxUt0W3dWQOrprscmda2Y5pLsLg4GF+pI=',
    'sha256-AbpHGcgLb+kRsJGnwFEktk7uzpZOCcBY74+YBdrKVGs=',
  ]);
  expect(contentSecurityPolicy(hashes)).toContain(`; script-src 'self' '${hashes[0]}' '${hashes[1]}'; `);
});

test('headers keep only what can travel', () => {
  expect(sanitizeResponseHeaders(undefined)).toEqual({});
  // é is U+00E9 and fits into one byte, 中 doesn't. Header b loses its only value and disappears
  // altogether.
  expect(sanitizeResponseHeaders({ a: ['é', '中'], b: ['中'] })).toEqual({ a: ['é'] });
});
