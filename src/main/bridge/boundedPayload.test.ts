/*
 * Checks the limits on depth, items, keys and string length, the handling of repeated objects, and
 * the exemption of pictures.
 */
import { describe, expect, test } from 'vitest';
import { sanitizeCoworkMessageForIpc, sanitizeIpcPayload } from './boundedPayload';

/**
 * Wraps a text in `levels` arrays. With 12, the text itself lies at depth 12, where strings still
 * pass. With 13, an array reaches depth 12 and is replaced.
 */
const nested = (levels: number): unknown => (levels === 0 ? 'end' : [nested(levels - 1)]);

describe('sanitizeIpcPayload', () => {
  test.each([
    ['a function', { f: () => 1 }, { f: '[function]' }],
    ['a number too wide for JSON', 2n ** 70n, '1180591620717411303424'],
    ['twelve levels', nested(12), nested(12)],
    ['a list five items too long', Array(1_005).fill(0), [...Array(1_000).fill(0), '[truncated-items:5]']],
  ])('%s', (_, value, bounded) => {
    expect(sanitizeIpcPayload(value)).toEqual(bounded);
  });

  test('cuts off what lies too deep, comes twice or has too many members', () => {
    expect(JSON.stringify(sanitizeIpcPayload(nested(13)))).toContain('[truncated-depth]');
    const shared: Record<string, unknown> = { x: 1 };
    shared.self = shared;
    // `b` is no cycle, but visited objects are remembered for the whole call, so a second
    // occurrence of the same object reads as circular.
    expect(sanitizeIpcPayload({ a: shared, b: shared })).toEqual({ a: { x: 1, self: '[circular]' }, b: '[circular]' });
    const wide = Object.fromEntries(Array.from({ length: 1_003 }, (_, index) => [`k${index}`, index]));
    expect(sanitizeIpcPayload(wide)).toMatchObject({ k999: 999, __truncated_keys__: 3 });
    // The ellipsis counts towards the limit of 200,000 characters.
    expect(sanitizeIpcPayload('x'.repeat(200_001))).toBe(`${'x'.repeat(199_999)}…`);
  });
});

describe('sanitizeCoworkMessageForIpc', () => {
  test('bounds content and metadata but never pictures', () => {
    // Longer than the string limit, so it would be cut if it went through `sanitizeIpcPayload`.
    const picture = { base64Data: 'x'.repeat(300_000) };
    const metadata = { toolInput: { run() {} }, imageAttachments: [], imageAttachmentPreviews: [picture] };
    expect(sanitizeCoworkMessageForIpc({ id: 'm', content: 7, metadata })).toEqual({
      id: 'm',
      content: '',
      metadata: { toolInput: { run: '[function]' }, imageAttachmentPreviews: [picture] },
    });
  });

  test.each([null, 'text'])('passes %j on', value => {
    expect(sanitizeCoworkMessageForIpc(value)).toBe(value);
  });
});
