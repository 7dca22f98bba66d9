import { describe, expect, test } from 'vitest';
import { sanitizeUrlForLog, serializeForLog } from './logSanitizer';

const circular: Record<string, unknown> = { a: 1 };
circular.self = circular;
let deep: unknown = 'x';
for (let level = 0; level < 50; level += 1) deep = [deep];

describe('serializeForLog', () => {
  test.each([
    [{ apiKey: 'k', count: 3 }, '{"apiKey":"[redacted]","count":3}'],
    [{ a: [{ Authorization: 'Bearer x' }] }, '{"a":[{"Authorization":"[redacted]"}]}'],
    [{ 'set-cookie': ['a', 'b'], inputTokens: 120 }, '{"set-cookie":["[redacted]","[redacted]"],"inputTokens":120}'],
    [Array.from({ length: 12 }, (_, index) => index), '[0,1,2,3,4,5,6,7,8,9,"__truncatedItems:2"]'],
    [circular, '{"a":1,"self":"[circular]"}'],
    [{ big: 2n ** 64n, gone: undefined }, '{"big":"18446744073709551616"}'],
    [{ data: new Uint8Array(1e6) }, '{"data":"[1000000 bytes]"}'],
    ['text', '"text"'],
    [
      { user_code: 'A1', page: 'https://a.test/?c=A1' },
      '{"user_code":"[redacted]","page":"https://a.test/?[redacted]"}',
    ],
    [deep, '"[log-serialization-failed:nested too deeply]"'],
  ])('case %#', (value, text) => {
    expect(serializeForLog(value)).toBe(text);
  });

  test('stays short whatever it is given', () => {
    const record = Object.fromEntries(Array.from({ length: 25 }, (_, index) => [`k${index}`, 'x'.repeat(500)]));
    expect(serializeForLog(record)).toHaveLength(401);
    const all = JSON.parse(serializeForLog(record, 1e6));
    expect(all.k0).toBe(`${'x'.repeat(400)}…`);
    expect(all.__truncatedKeys).toBe(5);
  });
});

test.each([
  ['https://user:pass@Example.com/a?token=x#y', 'https://example.com/a?[redacted]#[redacted]'],
  ['https://example.com/a', 'https://example.com/a'],
  ['not a url', '[invalid-url]'],
])('%s is logged as %s', (url, text) => {
  expect(sanitizeUrlForLog(url)).toBe(text);
});
