/*
 * Pins how browser settings typed by a user or read from storage are brought into one form: host
 * entries, the DevTools address and the whole web access record. Unusable input is dropped or
 * replaced by a default instead of throwing.
 */
import { expect, test } from 'vitest';
import { normalizeBrowserHostnameList, normalizeBrowserHostnamePolicyList } from './hostnames';
import { normalizeBrowserCdpUrl, normalizeBrowserWebAccessConfig } from './normalize';
import { defaultBrowserWebAccessConfig } from './webAccess';

test.each([
  ['example.com', 'https://www.example.com'],
  ['HTTP://Example.COM/path?q=1#x', 'http://www.example.com'],
  ['ftp://example.com', 'https://www.example.com'],
  ['example.de', 'https://example.de'],
  ['sub.example.com', 'https://sub.example.com'],
  ['example.co.uk', 'https://www.example.co.uk'],
  ['example.com.', 'https://www.example.com'],
  ['localhost:3000', 'https://localhost:3000'],
  ['http://10.0.0.5:8080/x', 'http://10.0.0.5:8080'],
  ['999.1.1.1', 'https://999.1.1.1'],
  ['user:pass@example.com/a', 'https://www.example.com'],
  ['example.com/x@other.org', 'https://www.other.org'],
  ['[::1]:8080', 'https://[::1]:8080'],
  ['::1', 'https://[::1]'],
  ['https://*.example.com:8080/path', '*.example.com'],
  ['[::1', undefined],
  ['exa mple.com', undefined],
  ['', undefined],
])('%j is kept as %s', (entry, stored) => {
  // An entry that is refused leaves the list empty, so its first element is undefined.
  expect(normalizeBrowserHostnameList([entry])[0]).toBe(stored);
});

// Three spellings of one host and a number leave one entry. The policy form has no scheme, port or
// IPv6 brackets.
test('lists each host once and hands bare names to the policy', () => {
  expect(normalizeBrowserHostnameList(['example.com', 7, 'https://www.example.com', 'EXAMPLE.com'])).toHaveLength(1);
  expect(
    normalizeBrowserHostnamePolicyList(['https://www.example.com:8080', '*.example.com', 'https://[::1]']),
  ).toEqual(['www.example.com', '*.example.com', '::1']);
});

// Surrounding space is trimmed, but an address without a scheme is refused, not completed.
test.each([
  [' ws://127.0.0.1:9222/devtools', 'ws://127.0.0.1:9222/devtools'],
  ['ftp://host', undefined],
  ['localhost:9222', undefined],
])('the DevTools address %j is %s', (value, url) => {
  expect(normalizeBrowserCdpUrl(value)).toBe(url);
});

test('completes any stored record, in one order of fields', () => {
  expect(normalizeBrowserWebAccessConfig(null)).toEqual(defaultBrowserWebAccessConfig);
  const odd = { headless: 'true', extraArgs: [' ', ''], remoteCdpTimeoutMs: 0, networkMode: 'open', webFetch: null };
  // Comparing the JSON texts also checks the order of the fields, which `toEqual` ignores. Every
  // value in `odd` is unusable, so the defaults remain.
  expect(JSON.stringify(normalizeBrowserWebAccessConfig(odd))).toBe(JSON.stringify(defaultBrowserWebAccessConfig));
  const fetch = { userAgent: ' x ', maxChars: 2.5 };
  const first = normalizeBrowserWebAccessConfig({ headless: true, browserEnabled: false, webFetch: fetch });
  // Same settings as `first` in another order plus an unknown key; neither may show in the result.
  const second = normalizeBrowserWebAccessConfig({ webFetch: fetch, browserEnabled: false, headless: true, other: 1 });
  expect(JSON.stringify(first)).toBe(JSON.stringify(second));
  expect(first).toMatchObject({ browserEnabled: false, headless: true, webFetch: { userAgent: 'x', maxChars: 2.5 } });
});
