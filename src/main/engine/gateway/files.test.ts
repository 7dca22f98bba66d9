/*
 * Checks the files that the gateway's logs and state leave in a directory: which logs are kept,
 * how output is split by day, how times are rewritten, and how the token, port and configuration
 * are read or created. Every test works on real files in a temporary directory of its own.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GatewayLog, getRecentGatewayLogEntries, rewriteUtcTimestamps } from './logs';
import { GatewayStateFiles } from './stateFiles';

const DAY = 24 * 60 * 60 * 1000;
let directory: string;

beforeEach(() => {
  directory = fs.mkdtempSync(path.join(os.tmpdir(), 'gateway-files-'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  fs.rmSync(directory, { recursive: true, force: true });
});

/**
 * Sets the time after writing, because writing would set it to now.
 */
const write = (name: string, content = '', changedAt = new Date()) => {
  fs.writeFileSync(path.join(directory, name), content);
  fs.utimesSync(path.join(directory, name), changedAt, changedAt);
};

// Creating a `GatewayLog` does the cleanup. `gateway.log` goes although it is new.
// `gateway-2020-1-1.log` stays despite its age, since its name doesn't have the form of a daily
// log, and for the same reason it isn't listed as recent.
test('a log that was not written for three days goes, whatever its name says', () => {
  write('gateway.log');
  write('gateway-2020-01-01.log');
  write('gateway-2020-1-1.log', '', new Date(0));
  write('gateway-2020-01-02.log', '', new Date(Date.now() - 4 * DAY));
  new GatewayLog(directory);
  expect(fs.readdirSync(directory)).toEqual(['gateway-2020-01-01.log', 'gateway-2020-1-1.log']);
  expect(getRecentGatewayLogEntries(directory)).toEqual([
    { archiveName: 'gateway-2020-01-01.log', filePath: path.join(directory, 'gateway-2020-01-01.log') },
  ]);
});

test('output goes to the file of its day, in its order', async () => {
  const log = new GatewayLog(directory);
  // Months count from zero, so this is 2 May in local time, and the first line belongs to 1 May.
  const midnight = new Date(2027, 4, 2);
  log.write('stdout', 'last\n', new Date(midnight.getTime() - 100));
  log.write('stdout', 'first', new Date(midnight.getTime() + 100));
  log.write('stderr', 'second\n', new Date(midnight.getTime() + 200));
  log.close();
  const lines = (day: string) =>
    fs.readFileSync(path.join(directory, `gateway-2027-05-${day}.log`), 'utf8').split('\n');
  // Closing doesn't wait for the disk, so the file may not exist yet; `waitFor` tries again when
  // reading throws. Three parts are two lines and the empty rest after the last line break,
  // although `first` was written without one.
  await vi.waitFor(() => expect(lines('02')).toHaveLength(3));
  expect(lines('01')).toEqual([expect.stringMatching(/^\[\S+Z\] \[stdout\] last$/), '']);
  expect(lines('02')).toEqual([expect.stringContaining('first'), expect.stringContaining('[stderr] second'), '']);
});

// Jamaica lies five hours behind, so 03:00 falls on the day before. Further digits of a second are
// cut off, not rounded, and a time in month 15 is left as it stands.
test.each([
  ['Asia/Shanghai', 'at 2024-05-01T10:00:00Z.', 'at 2024-05-01T18:00:00.000+08:00.'],
  ['America/Jamaica', '2024-05-01T03:00:00.250Z', '2024-04-30T22:00:00.250-05:00'],
  ['Asia/Kolkata', '2024-05-01T03:00:00.1234Z', '2024-05-01T08:30:00.123+05:30'],
  ['UTC', '2024-05-01T03:00:00Z 2024-15-01T03:00:00Z', '2024-05-01T03:00:00.000+00:00 2024-15-01T03:00:00Z'],
])('in %s, %j reads %j', (zone, text, expected) => {
  vi.stubEnv('TZ', zone);
  expect(rewriteUtcTimestamps(text)).toBe(expected);
});

test('a blank token is replaced by one that only its owner reads', () => {
  write('gateway-token', ' \n');
  const files = new GatewayStateFiles(directory);
  expect(files.readGatewayToken()).toBeNull();
  const token = files.ensureGatewayToken();
  expect(token).toMatch(/^[0-9a-f]{48}$/);
  // The blank file was created with ordinary permissions, so they have to be narrowed as well.
  expect(fs.statSync(path.join(directory, 'gateway-token')).mode & 0o777).toBe(0o600);
  // White space around a stored token is ignored, and the token is kept instead of being replaced.
  write('gateway-token', ` ${token}\n`);
  expect(files.ensureGatewayToken()).toBe(token);
});

// Only whole numbers from 1 to 65535 count. A number in quotes is refused, and text that is no
// JSON gives null instead of an error.
test.each([
  ['{"port":18790}', 18790],
  ['{"port":0}', null],
  ['{"port":65536}', null],
  ['{"port":18789.5}', null],
  ['{"port":"18789"}', null],
  ['nonsense', null],
])('the port file %j names %s', (content, port) => {
  write('gateway-port.json', content);
  expect(new GatewayStateFiles(directory).readGatewayPort()).toBe(port);
});

// Only a missing mode is filled in, and other values survive. A file that has a mode, or that
// can't be parsed, stays the same to the letter, so nothing the user wrote is lost.
test.each([
  [undefined, '{\n  "gateway": {\n    "mode": "local"\n  }\n}\n'],
  ['{"gateway":{"port":1},"x":2}', '{\n  "gateway": {\n    "port": 1,\n    "mode": "local"\n  },\n  "x": 2\n}\n'],
  ['{"gateway":{"mode":"remote"}}', '{"gateway":{"mode":"remote"}}'],
  ['{"gateway":{} }}', '{"gateway":{} }}'],
])('the configuration %j is seeded to %j', (content, expected) => {
  if (content) write('openclaw.json', content);
  new GatewayStateFiles(directory).ensureConfigFile();
  expect(fs.readFileSync(path.join(directory, 'openclaw.json'), 'utf8')).toBe(expected);
});
