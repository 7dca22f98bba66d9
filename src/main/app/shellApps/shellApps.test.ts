/*
 * Checks the application lookup, its curation and the launching without starting a real program. A
 * fake run function takes the place of the system's programs and returns prepared output or
 * records its arguments. File searches work on a temporary directory that is made anew for each
 * test. Several tests build on one another's steps inside a single body, so the order of the lines
 * there matters.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import type { Shell } from '@shell/types';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { curateApps, mergeApps } from './curate';
import { ShellApps, sanitizeShellGetBrowserAppsInput } from './discovery';
import { openFileWithApp, openUrlWithApp } from './launch';
import { getAppsLinux, parseDesktopEntry } from './linux';
import { discoverBrowserAppsMacOS } from './macos';
import { findProjectHtmlProbeFile } from './projectPage';
import { normalizeWindowsShellPath } from './shellPaths';
import { getAppsWindows } from './windows';

let root: string;
/**
 * Paths are relative to the temporary directory; missing parent directories are created.
 */
const put = (file: string, text = '') => {
  fs.mkdirSync(path.dirname(path.join(root, file)), { recursive: true });
  fs.writeFileSync(path.join(root, file), text);
};
/**
 * The path follows from the name unless overridden, so two entries with different names have
 * different paths by default.
 */
const app = (name: string, more: object = {}) => ({ name, path: `/${name}`, isDefault: false, ...more });

beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'apps-'));
  // Keeps expected error messages out of the test output.
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  // Also brings back the real home directory after the test that replaces it.
  vi.restoreAllMocks();
  fs.rmSync(root, { recursive: true });
});

// The row with '100%' holds an escape that cannot be decoded and expects the text to stay as it
// is. The blank row expects its blanks back unchanged.
test.each([
  ['win32', 'file:///C:/Users/me/a%20b.txt', 'C:\\Users\\me\\a b.txt'],
  ['win32', '/c/Users//me/x', 'C:\\Users\\me\\x'],
  ['win32', 'c:/a//b', 'C:\\a\\\\b'],
  ['win32', '\\\\server\\x', '\\\\server\\x'],
  ['darwin', ' FILE:///tmp/a%20b ', '/tmp/a b'],
  ['linux', 'localfile:///tmp/100%', '/tmp/100%'],
  ['linux', '  ', '  '],
] as const)('on %s the path %j is %j', (platform, input, expected) => {
  expect(normalizeWindowsShellPath(input, platform)).toBe(expected);
});

test('the default comes first, then office programs, then editors; nested and test ones go', () => {
  // "Nested" lies in a bundle inside another: its path splits at '.app/' into three parts.
  // "Chrome" goes because of 'puppeteer' in its path.
  const candidates = [
    app('Zip'),
    app('Code'),
    app('WPS Office'),
    app('Nested', { path: '/A.app/Contents/B.app/x' }),
    app('Chrome', { path: '/cache/puppeteer/chrome' }),
    app('Reader', { isDefault: true }),
    ...Array.from({ length: 9 }, (_, i) => app(`Other ${i}`)),
  ];
  const names = curateApps(candidates, '.docx').map(({ name }) => name);
  // Of 15 candidates 13 remain after the filter. The eight places go to the three ranked ones and
  // "Other 0" to "Other 4"; "Zip" shares their tier but sorts behind them and is cut off.
  expect(names.slice(0, 4)).toEqual(['Reader', 'WPS Office', 'Code', 'Other 0']);
  expect(names).toHaveLength(8);
  // HTML takes the browser path, where an editor has no place even when there is room.
  expect(curateApps([app('Code'), app('Firefox')], '.html').map(({ name }) => name)).toEqual(['Firefox']);
});

test('merged lists keep the default mark and the later fields', () => {
  const merged = mergeApps(
    [app('a', { isDefault: true, bundleId: 'x' }), app('b')],
    [app('a', { path: '/a', name: 'A' })],
  );
  // The second entry for '/a' changes the name, while the bundle ID and the default mark come from
  // the first.
  expect(merged).toEqual([app('A', { path: '/a', isDefault: true, bundleId: 'x' }), app('b')]);
});

test('the project page is the nearest with a usual name', () => {
  const find = () => {
    const found = findProjectHtmlProbeFile(root);
    return found && path.relative(root, found);
  };
  put('node_modules/index.html');
  // The page exists, but 'node_modules' is never entered.
  expect(find()).toBeUndefined();
  put('docs/about.HTML');
  // The extension is matched in any case, and a page with an unusual name is enough when there is
  // no better one.
  expect(find()).toBe('docs/about.HTML');
  put('public/Index.html');
  // 'docs' is read first and its page remembered, but the usual name in 'public' still wins.
  expect(find()).toBe('public/Index.html');
  put('a.html');
  put('index.html');
  // Both new pages lie at the top. 'index.html' ranks before 'a.html' despite the alphabet and
  // ends the search before any directory is entered.
  expect(find()).toBe('index.html');
  expect(findProjectHtmlProbeFile(path.join(root, 'missing'))).toBeUndefined();
});

test('a desktop entry is read without its translations and other sections', () => {
  // The line '=x' has an empty key and must be skipped. The second Name belongs to another section
  // and must not replace the first.
  const text = '[Desktop Entry]\nName[de]=Texte\nName = Editor\n=x\n[Desktop Action new]\nName=New\n';
  expect([...parseDesktopEntry(text)]).toEqual([['Name', 'Editor']]);
});

test('Linux finds what the MIME database names, in one road through the cache', async () => {
  // 'gone.desktop' has no file of its own, so it must vanish from the result.
  put('.local/share/applications/mimeinfo.cache', '[MIME Cache]\ntext/x-test=b.desktop;a.desktop;gone.desktop;\n');
  put('.local/share/applications/a.desktop', '[Desktop Entry]\nName=Alpha\n');
  // Has no Name, so the file name without its ending must serve.
  put('.local/share/applications/b.desktop', '[Desktop Entry]\nExec=b\n');
  const run = vi.fn(async (program: string, args: string[]) => {
    if (program === 'file') return 'text/x-test\n';
    if (args[1] === 'default') return 'b.desktop\n';
    throw new Error('no such program');
  });
  // ShellApps passes no home directory on, so the default one must lead to the temporary directory
  // as well.
  vi.spyOn(os, 'homedir').mockReturnValue(root);
  expect(await getAppsLinux('-x.test', run, root)).toEqual([
    { name: 'b', path: 'b.desktop', isDefault: true },
    { name: 'Alpha', path: 'a.desktop', isDefault: false },
  ]);
  // The resolved path no longer starts with a hyphen, so 'file' cannot take it for an option.
  expect(run.mock.calls[0]![1]).toEqual(['--mime-type', '-b', path.resolve('-x.test')]);

  // Drops the calls made above, so that the count at the end covers the class alone.
  run.mockClear();
  const shell = { app: { ready: true }, desktop: { icon: async () => Buffer.from('i') } } as unknown as Shell;
  const apps = new ShellApps(shell, run, 'linux');
  const first = await apps.getAppsForFile('/x/one.test');
  // The single byte 'i' is 'aQ==' in Base64.
  expect(first[0]).toEqual({ name: 'b', path: 'b.desktop', isDefault: true, icon: 'data:image/png;base64,aQ==' });
  // Identity, not equality: the differently written extension must hit the cache and return the
  // same array.
  expect(await apps.getAppsForFile('/x/two.TEST')).toBe(first);
  expect(await apps.getAppsForFile('/x/none')).toEqual([]);
  // One call to 'file' and one to 'xdg-mime', both for the first request. The second came from the
  // cache, and the third has no extension to look up.
  expect(run).toHaveBeenCalledTimes(2);
});

test('Windows gets the extension as a value, never as script', async () => {
  // Four backslashes here are two in the JSON text and one in the parsed path. The name is empty,
  // so the expected "Edit" has to come from the file name.
  const run = vi.fn(async () => '{"name":"","path":"C:\\\\x\\\\Edit.EXE","isDefault":true}\r\n');
  expect(await getAppsWindows('"; rm', run)).toEqual([{ name: 'Edit', path: 'C:\\x\\Edit.EXE', isDefault: true }]);
  const [program, args, options] = run.mock.calls[0] as unknown as Parameters<RunCommand>;
  expect(program).toBe('powershell');
  // The extension may reach the script only through the environment, where quotes and semicolons
  // have no meaning.
  expect(args.join(' ')).not.toContain('; rm');
  expect(options.env).toEqual({ CRUBELAI_EXTENSION: '."; rm' });
});

test('macOS lists the known browsers that are installed, with their own icons', async () => {
  // Sorts before the browser's own icon, so it would be taken if document icons were not passed
  // over.
  put('Firefox.app/Contents/Resources/document.icns');
  put('Firefox.app/Contents/Resources/firefox.icns');
  const firefox = path.join(root, 'Firefox.app');
  // The first folder does not exist, so the bundle must be found in the second. The newline after
  // the path has to be trimmed, or the comparison with the default would fail.
  expect(await discoverBrowserAppsMacOS(async () => `${firefox}\n`, ['/none', root])).toEqual([
    {
      name: 'Firefox',
      bundleId: 'org.mozilla.firefox',
      path: firefox,
      isDefault: true,
      iconPath: path.join(firefox, 'Contents/Resources/firefox.icns'),
    },
  ]);
});

test('programs start with an absolute path or a web address', async () => {
  const ran: string[] = [];
  const run = async (program: string, args: string[]) => {
    ran.push([program, ...args].join(' '));
    // Forces the second attempt with gio; both commands must then appear in the record.
    if (program === 'gtk-launch') throw new Error('not installed');
    return '';
  };
  // Has no desktop, so falling back to the default handler would fail the test.
  const shell = {} as Shell;
  await openFileWithApp('-a.txt', 'edit.desktop', { shell, run, platform: 'linux' });
  await openUrlWithApp('http://x.test', '/A.app', { shell, run, platform: 'darwin' });
  const file = path.resolve('-a.txt');
  expect(ran).toEqual([
    `gtk-launch edit.desktop ${file}`,
    `gio launch edit.desktop ${file}`,
    'open -a /A.app http://x.test/',
  ]);
  // The first is no address at all; the others parse, but their schemes are not on the list. All
  // are refused before the platform matters, which is why none is given.
  for (const url of ['--help', 'javascript:1', 'crubelai://x']) {
    await expect(openUrlWithApp(url, 'a', { shell, run })).rejects.toThrow(/Only web and file/);
  }
  // The ending leads into the desktop file branch, where the hyphen is refused before a program
  // runs.
  await expect(openFileWithApp('a', '--help.desktop', { shell, run, platform: 'linux' })).rejects.toThrow(
    /application/,
  );
});

test('the input of the browser lookup', () => {
  expect(sanitizeShellGetBrowserAppsInput(null)).toBeUndefined();
  expect(sanitizeShellGetBrowserAppsInput({ projectDirectory: ' /a ' })).toBe('/a');
  // An array is an object to typeof, so this checks the separate test for it.
  expect(() => sanitizeShellGetBrowserAppsInput([])).toThrow('Invalid browser app lookup request.');
  expect(() => sanitizeShellGetBrowserAppsInput({ projectDirectory: 1 })).toThrow('projectDirectory must be a string.');
});
