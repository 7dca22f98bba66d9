import { expect, test } from 'vitest';
import { allowFraming, allowWindow, isDownload } from './framing';

const header = (name: string, value: string) => ({ name, value });

test.each([
  ['nothing forbidden', [header('Content-Security-Policy', "default-src 'self'")], undefined],
  ['frame options', [header('X-FRAME-OPTIONS', 'SAMEORIGIN'), header('A', 'b')], [header('A', 'b')]],
  ['policy of one rule', [header('content-security-policy', "frame-ancestors 'none'")], []],
  [
    'policy of several',
    [header('Content-Security-Policy', "img-src *; frame-ancestors 'self' https://a.example; script-src 'self'")],
    [header('Content-Security-Policy', "img-src *; script-src 'self'")],
  ],
])('%s', (_name, headers, allowed) => {
  expect(allowFraming(headers)).toEqual(allowed);
});

test.each([
  ['Attachment; filename="a.zip"', true],
  ['inline; filename="attachment.pdf"', false],
])('what is saved to a file: %s', (disposition, saved) => {
  expect(isDownload([header('content-disposition', disposition)])).toBe(saved);
});

test.each([
  ['X-Frame-Options', 'SAMEORIGIN', "Content-Security-Policy: frame-ancestors 'self' http://w"],
  ['X-Frame-Options', 'DENY', undefined],
  ['Content-Security-Policy', "frame-ancestors 'none'; img-src *", undefined],
  ['Content-Security-Policy', "img-src *; frame-ancestors 'self'", "img-src *; frame-ancestors 'self' http://w"],
])('a frame within an embedded page, with %s %s', (name, value, expected) => {
  const [changed] = allowWindow([header(name, value)], 'http://w') ?? [];
  expect(changed && (changed.name === name ? changed.value : `${changed.name}: ${changed.value}`)).toBe(expected);
});
