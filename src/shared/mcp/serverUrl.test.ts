/*
 * Pins down how typed or pasted text becomes one server address or a refusal.
 */
import { expect, test } from 'vitest';
import { normalizeMcpServerUrlInput } from './serverUrl';

// An input that is an address as a whole keeps its final dot, while one cut out of a sentence
// loses it. The last row counts as one address because parsing lowercases the host.
test.each([
  ['https://example.com/mcp', 'https://example.com/mcp', false],
  ['HTTPS://Example.COM', 'https://example.com/', false],
  ['https://example.com/mcp.', 'https://example.com/mcp.', false],
  ['Server: https://example.com/mcp.', 'https://example.com/mcp', true],
  ['<https://example.com/mcp>', 'https://example.com/mcp', true],
  ['地址是 https://example.com/a。谢谢', 'https://example.com/a', true],
  ['(see https://example.com/a)', 'https://example.com/a', true],
  ['https://A.example/x or https://a.example/x', 'https://a.example/x', true],
])('%s stands for %s', (input, url, extracted) => {
  expect(normalizeMcpServerUrlInput(input)).toEqual({ ok: true, url, extracted });
});

test.each([
  [undefined, 'empty'],
  ['  ', 'empty'],
  ['example.com/mcp', 'invalid'],
  ['ftp://example.com/mcp', 'invalid'],
  ['https://', 'invalid'],
  ['https://a.example/x, https://b.example/y', 'multiple'],
])('%j is refused as %s', (input, error) => {
  expect(normalizeMcpServerUrlInput(input)).toEqual({ ok: false, error });
});
