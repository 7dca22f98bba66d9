/*
 * Checks the address rules and the service list of the browser tab with plain values, without a
 * window or a store. The first tests cover what typed text opens, which page titles are worth
 * showing and how preview pages map back to files. The last two build services from hand-made
 * artifacts and check which record wins a port and how running services are merged in.
 */
import type { Artifact } from '@window/services/artifacts';
import { expect, test } from 'vitest';
import { getBrowserAddressForUrl, normalizeBrowserPageTitle, normalizeBrowserUrl } from './address';
import { getSessionLocalServices, mergeLocalServices, parseLocalServiceUrl } from './localServices';

test.each([
  [' ', undefined],
  ['localhost:5173', 'http://localhost:5173'],
  ['[::1]:8080/a b', 'http://[::1]:8080/a b'],
  ['example.com/path?x=1', 'https://example.com/path?x=1'],
  ['FILE:///w/a.html', 'FILE:///w/a.html'],
  ['192.168.1.10:8080', 'https://www.bing.com/search?q=192.168.1.10%3A8080'],
  ['how to centre a div', 'https://www.bing.com/search?q=how%20to%20centre%20a%20div'],
])('%j opens %j', (typed, url) => {
  expect(normalizeBrowserUrl(typed)).toBe(url);
});

// The names compared here are index.html and other.html, without regard to case. The title a/b
// looks like a path, but its last name b matches neither, so it stays.
test.each([
  [' My shop ', 'My shop'],
  ['HTTP://localhost:5173/a/index.html', ''],
  ['INDEX.html', ''],
  ['/w/site/index.html', ''],
  ['a/b', 'a/b'],
])('the title %j is shown as %j', (title, shown) => {
  expect(normalizeBrowserPageTitle(title, 'http://localhost:5173/a/index.html', '/x/Other.html')).toBe(shown);
});

test('pages of a preview have the path of their file as address', () => {
  // Both previews share one origin and differ only in their first folder, so the folder has to
  // decide which file a page belongs to.
  const files = ['index', 'menu'].map(name => ({
    filePath: `/w/my site/${name}.html`,
    previewUrl: `http://127.0.0.1:9/${name}/${name}.html?token=t`,
  }));
  const addressOf = (url: string) => getBrowserAddressForUrl(url, files);
  expect(addressOf('http://127.0.0.1:9/index/sub/other%20page.html?x#y')).toBe('/w/my site/sub/other page.html');
  expect(addressOf(files[0]!.previewUrl)).toBe(files[0]!.filePath);
  // This page lies in neither preview folder, so the last file of the same origin is taken.
  expect(addressOf('http://127.0.0.1:9/elsewhere')).toBe(files[1]!.filePath);
  expect(addressOf('https://example.com/')).toBe('https://example.com/');
});

const service = (url: string, localService: object = {}): Artifact =>
  ({ type: 'local-service', url, title: url, localService }) as Artifact;

test('a session has one service for each port, the one that is known best', () => {
  const services = getSessionLocalServices([
    service('http://localhost:5173/'),
    service('http://localhost/'),
    service('http://127.0.0.1:3000/', { projectDirectory: '/w' }),
    service('http://127.0.0.1:5173/', { projectDirectory: ' /app ' }),
    service('http://localhost:3000/'),
    { ...service('http://localhost:9999/'), type: 'html' } as Artifact,
  ]);
  // Port 5173 stays first although its fourth record, with a directory, replaced the first one.
  // The address without a port and the html artifact are dropped.
  expect(services.map(({ url, projectDirectory }) => [url, projectDirectory])).toEqual([
    ['http://127.0.0.1:5173/', '/app'],
    ['http://127.0.0.1:3000/', '/w'],
  ]);
});

test('services that run are merged with those of the session', () => {
  const ofSession = getSessionLocalServices([service('http://127.0.0.1:5173/', { projectDirectory: '/app' })]);
  const running = (port: number) => ({
    ...parseLocalServiceUrl(`http://localhost:${port}/`)!,
    title: 'Shop',
    online: true,
  });
  const merged = mergeLocalServices(ofSession, [
    running(5173),
    ...Array.from({ length: 12 }, (_, i) => running(6000 + i)),
  ]);
  // One session service and twelve other ports make 13, cut to 8 with the session's own in front.
  // Its url survives the merge, while title and host come from the running service.
  expect(merged).toHaveLength(8);
  expect(merged[0]).toMatchObject({
    title: 'Shop',
    url: 'http://127.0.0.1:5173/',
    host: 'localhost',
    online: true,
    projectDirectory: '/app',
  });
});
