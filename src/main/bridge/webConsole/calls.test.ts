/*
 * Checks which paths and addresses a browser's call may name, against real folders and links on
 * disk. The work folder is the one allowed root, and beside it lies a secret file that must stay
 * out of reach. One link leads out of the root and another leads in, so the tests show that the
 * target of a link decides, not its spelling. The address tests need no files and vary the service
 * and the development flag.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setLanguage } from '@main/ground/i18n';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { checkAddress, checkPath } from './calls';

/**
 * Resolved first because the system's temporary folder can itself lie behind a link, as on macOS.
 * The links made below are then the only ones in play.
 */
const folder = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'calls-')));
const root = path.join(folder, 'work');

beforeAll(() => {
  // The expected messages below are the Chinese ones.
  setLanguage('zh');
  fs.mkdirSync(path.join(root, 'sub'), { recursive: true });
  fs.writeFileSync(path.join(folder, 'secret.txt'), 'secret');
  fs.symlinkSync(path.join(folder, 'secret.txt'), path.join(root, 'link'));
  fs.symlinkSync(root, path.join(folder, 'way in'));
});
afterAll(() => fs.rmSync(folder, { recursive: true }));

const check = (method: string, ...params: unknown[]) => checkPath(method, params, () => [root]);

// The last row has no path once trimmed, so the parameters come back untouched, blank included.
test.each([
  ['the root itself', root, root],
  ['what does not exist yet', `${root}/new/file.txt`, `${root}/new/file.txt`],
  ['a way through the root', `${root}/sub/../a.txt`, `${root}/a.txt`],
  ['a link that leads in', `${folder}/way in/a.txt`, `${folder}/way in/a.txt`],
  ['blanks around a path', ` ${root}/a.txt\n`, `${root}/a.txt`],
  ['no path', ' ', ' '],
])('%s is allowed', (_, sent, checked) => {
  expect(check('dialog.statFile', sent)).toEqual([checked]);
});

test.each([
  ['a file beside the root', `${root}/../secret.txt`],
  ['a link that leads out', `${root}/link`],
  ['a path that becomes that link once it is trimmed', `${root}/link /.`],
  ['an address that a handler would take for a path', `file://${folder}/secret.txt`],
  ['a folder whose name begins like the root’s', `${root}2`],
  ['a name that begins with two dots', `${root}/..cache`],
])('%s is refused', (_, sent) => {
  expect(() => check('shell.openPath', sent)).toThrow('WEB_WORKSPACE_PATH_REJECTED:路径不在已授权工作区内');
});

test('each member is checked where it has its path', () => {
  expect(check('cowork.startSession', { prompt: 'a', cwd: `${root}/.` })).toEqual([{ prompt: 'a', cwd: root }]);
  expect(check('cowork.startSession', { prompt: 'a' })).toEqual([{ prompt: 'a' }]);
  expect(() => check('agents.update', 'main', { workingDirectory: folder })).toThrow('REJECTED');
  // For `agents.update` the path is in the second parameter, so a folder given as the first one is
  // not checked.
  expect(check('agents.update', folder, { name: 'a' })).toEqual([folder, { name: 'a' }]);
  expect(check('cowork.getSession', folder)).toEqual([folder]);
  // The table is a Map, so `constructor` finds nothing. A plain object would return an inherited
  // member here.
  expect(check('constructor', folder)).toEqual([folder]);
});

// Over https the host name decides and the port is free. `.notexample.com` does not end with
// `.example.com`, thanks to the leading dot, and in the row with `@` the host is evil.org, because
// what precedes the sign is a user name.
test.each([
  ['https://example.com/a', true],
  ['https://api.example.com:8443/a', true],
  ['http://example.com/a', false],
  ['https://notexample.com/', false],
  ['https://example.com.evil.org/', false],
  ['https://example.com@evil.org/', false],
  ['http://localhost:1/', false],
  ['nonsense', false],
])('the service at example.com may be asked at %s: %s', (url, isAllowed) => {
  const ask = () => checkAddress({ url }, 'https://example.com/api', false);
  if (isAllowed) expect(ask).not.toThrow();
  else expect(ask).toThrow('WEB_API_URL_REJECTED:Web API 请求地址不在允许范围内');
});

test('without a service only development reaches anything, and that on this machine', () => {
  expect(() => checkAddress({ url: 'https://example.com' }, undefined, true)).toThrow();
  expect(() => checkAddress({ url: 'http://localhost:1/' }, undefined, true)).not.toThrow();
  expect(() => checkAddress(undefined, undefined, true)).toThrow();
});

// Plain http passes only if the whole origin matches, port included, so 4001 is refused while 4000
// is allowed.
test('a service on this machine is reached without a certificate, and its neighbours are not', () => {
  const service = 'http://127.0.0.1:4000';
  expect(() => checkAddress({ url: `${service}/api/events` }, service, false)).not.toThrow();
  expect(() => checkAddress({ url: 'http://127.0.0.1:4001/' }, service, false)).toThrow();
});
