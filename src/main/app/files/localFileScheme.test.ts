/*
 * Tests the answers to local file requests and the translation of addresses into paths. The get
 * helper sends a real Request for a file in a shared temporary directory and reads the whole body,
 * so status, headers and bytes can be compared together. Paths are tested separately, with the
 * platform passed in, so the Windows cases run everywhere.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { parseByteRange } from '@main/ground/byteRange';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createLocalFileProtocolResponse, getLocalFileProtocolPath } from './localFileScheme';

let directory: string;
/**
 * The pattern repeats after 251 bytes, so a slice from a wrong place is noticed: byte 900 is 147,
 * byte 800 is 47.
 */
const content = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251));

beforeAll(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'local-'));
  fs.writeFileSync(path.join(directory, 'a b.MP4'), content);
  fs.writeFileSync(path.join(directory, 'empty.md'), '');
  fs.writeFileSync(path.join(directory, 'x.tar.gz'), 'x');
  // A named pipe exists but is not a regular file, and opening it for reading would wait for a
  // writer. On Windows it is not created, and the request for it then fails as missing.
  if (process.platform !== 'win32') execFileSync('mkfifo', [path.join(directory, 'pipe')]);
});
afterAll(() => fs.rmSync(directory, { recursive: true }));

async function get(name: string, range?: string, method = 'GET') {
  // The query shows that it does not become part of the path.
  const request = new Request(`localfile://${encodeURI(`${directory}/${name}`)}?v=1`, {
    method,
    headers: range ? { range } : {},
  });
  const response = await createLocalFileProtocolResponse(request);
  return { status: response.status, headers: response.headers, body: Buffer.from(await response.arrayBuffer()) };
}

test('a whole file comes with its type, its name and nothing that lets other pages read it', async () => {
  const { status, headers, body } = await get('a b.MP4');
  expect(status).toBe(200);
  expect(body.equals(content)).toBe(true);
  // Compares the full set of headers, so one added later, such as a permission for other origins,
  // fails here.
  expect(Object.fromEntries(headers)).toEqual({
    'accept-ranges': 'bytes',
    'cache-control': 'no-store',
    'content-disposition': "inline; filename*=UTF-8''a%20b.MP4",
    'content-length': '1000',
    'content-type': 'video/mp4',
  });
});

test.each([
  ['bytes=0-', 206, 'bytes 0-999/1000', 0, 1000],
  ['bytes=-200', 206, 'bytes 800-999/1000', 800, 1000],
  ['bytes=-5000', 206, 'bytes 0-999/1000', 0, 1000],
  ['bytes=900-5000', 206, 'bytes 900-999/1000', 900, 1000],
  [' Bytes =2000-3000, 0 - 9', 206, 'bytes 0-9/1000', 0, 10],
  ['bytes=1000-', 416, 'bytes */1000', 0, 0],
  ['bytes=5-2', 416, 'bytes */1000', 0, 0],
  ['items=0-10', 416, 'bytes */1000', 0, 0],
  ['bytes=-0', 416, 'bytes */1000', 0, 0],
  ['bytes=-', 416, 'bytes */1000', 0, 0],
])('range %j gives %d %j', async (range, status, contentRange, start, end) => {
  // In the table, end is exclusive, unlike in the header: 900 to 1000 is "bytes 900-999" and 100
  // bytes long. A suffix of 200 starts at 1000 - 200 = 800, and limits beyond the file are cut to
  // it. In a list, the first range that fits is served.
  const answer = await get('a b.MP4', range);
  expect(answer.status).toBe(status);
  expect(answer.headers.get('content-range')).toBe(contentRange);
  expect(answer.headers.get('content-length')).toBe(`${end - start}`);
  expect(answer.body.equals(content.subarray(start, end))).toBe(true);
});

test('HEAD answers like GET, without the bytes', async () => {
  const { status, headers, body } = await get('a b.MP4', 'bytes=0-9', 'HEAD');
  expect([status, headers.get('content-length'), body.length]).toEqual([206, '10', 0]);
});

test('an empty file has no range', async () => {
  expect((await get('empty.md')).headers.get('content-type')).toBe('text/markdown; charset=utf-8');
  // Even "from byte 0" cannot be met when there is no byte 0.
  expect((await get('empty.md', 'bytes=0-')).headers.get('content-range')).toBe('bytes */0');
  expect(parseByteRange('bytes=0-', 0)).toBeUndefined();
});

// The empty name asks for the directory itself. The percent signs are encoded again by the helper,
// so the third row is just a file name that does not exist.
test.each(['', 'missing.png', '%E0%A4%A', 'pipe'])('%j is not found', async name => {
  const { status, body } = await get(name);
  expect([status, body.toString()]).toEqual([404, 'Not found']);
});

test('an unknown kind of file is only bytes', async () => {
  expect((await get('x.tar.gz')).headers.get('content-type')).toBe('application/octet-stream');
});

test.each([
  ['linux', 'localfile:///Users/me/a%20b.png?v=2', '/Users/me/a b.png'],
  ['linux', 'localfile://Users/me/a.png', '/Users/me/a.png'],
  ['linux', 'localfile:///MEDIA:%20/tmp/out.png', '/tmp/out.png'],
  ['linux', 'localfile:///projects/media:/tmp/out.png', '/tmp/out.png'],
  ['linux', 'localfile:///projects/multimedia:x.png', '/projects/multimedia:x.png'],
  ['linux', 'localfile:///a%E0%A4%A', '/a%E0%A4%A'],
  ['win32', 'localfile:///C:/x/a.mp4', 'C:/x/a.mp4'],
  ['win32', 'localfile://c/x/a.mp4', 'c:/x/a.mp4'],
] as const)('on %s %s is %s', (platform, url, expected) => {
  // A marker counts only at the start of a path segment, which is why "multimedia:" stays. A
  // malformed percent sequence is left as it is.
  expect(getLocalFileProtocolPath(url, platform)).toBe(expected);
});
