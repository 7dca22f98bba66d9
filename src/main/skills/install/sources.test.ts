/*
 * Pins down how the text of an install source is sorted into registry address, zip, npm package or
 * git repository, and how paths and folder names are cleaned. The helper runs the recognisers one
 * after another and turns the result into a short string, so a table row can show the whole
 * decision. The other tests call one function each with fixed input. The search for git on Windows
 * gets its list of files as an argument and so runs on any system.
 */
import { expect, test } from 'vitest';
import { isRemoteZipUrl } from './fetchSource';
import { normalizeGithubSubpath, normalizeGitSource, parseGithubRepoSource, resolveWindowsGitExecutable } from './git';
import { isNpmPackageSpec, parseClawhubUrl } from './packages';
import { normalizeFolderName, resolveWithin } from './paths';

const HUB = 'https://hub.example';

/** In the order in which the forms are tried. */
function formOf(text: string): string {
  // The first form that fits wins. An address of the registry that is not read as a skill goes on
  // to the later forms, which is why the row with `/pdf` ends as a git address.
  const clawHub = parseClawhubUrl(text, HUB);
  if (clawHub) return `clawhub ${clawHub}`;
  if (isRemoteZipUrl(text)) return 'zip';
  if (isNpmPackageSpec(text)) return 'npm';
  const git = normalizeGitSource(text);
  // Drops a missing ref or subpath, so a plain repository gives just `git` and its address.
  return git ? ['git', git.repoUrl, git.ref, git.sourceSubpath].filter(Boolean).join(' ') : 'unknown';
}

// In the row with `tree/v%201/a%20b/c` the ref is `v 1` and the subpath `a b/c`, both decoded.
// Without a subpath, as in `tree/main`, the address stays whole.
test.each([
  [`${HUB}/skills/ann/pdf`, 'clawhub ann/pdf'],
  [`${HUB}/skills/pdf`, 'clawhub pdf'],
  ['https://www.hub.example/ann/skills/pdf', 'clawhub ann/pdf'],
  [`${HUB}/ann/pdf`, 'clawhub pdf'],
  [`${HUB}/pdf`, `git ${HUB}/pdf`],
  [`${HUB}/skills/a%26calc`, `git ${HUB}/skills/a%26calc`],
  ['https://x.example/a/B.ZIP?v=1', 'zip'],
  ['name@^1.2.0', 'npm'],
  ['@scope/name@latest', 'npm'],
  ['name@1 || 2', 'unknown'],
  ['owner/repo', 'git https://github.com/owner/repo.git'],
  ['git@host:a/b', 'git git@host:a/b'],
  ['file:///a/b.git', 'git file:///a/b.git'],
  ['file:///a/b', 'unknown'],
  ['https://github.com/o/r.git/tree/v%201/a%20b/c', 'git https://github.com/o/r.git v 1 a b/c'],
  ['https://github.com/o/r/tree/main', 'git https://github.com/o/r/tree/main'],
])('%s is taken for: %s', (text, form) => {
  expect(formOf(text)).toBe(form);
});

// Empty segments vanish, and a path of which nothing is left counts as none.
test.each([
  ['/a//b/', 'a/b'],
  ['a/%2e%2e%2fb', 'a/../b'],
  ['a/../b', undefined],
  ['/', undefined],
])('the path %s in a repository', (text, path) => {
  expect(normalizeGithubSubpath(text)).toBe(path);
});

test.each([
  ['git@github.com:o/r.git', { owner: 'o', repo: 'r' }],
  ['https://WWW.github.com/o/r.GIT', { owner: 'o', repo: 'r' }],
  ['https://github.com/o/r/more?x', { owner: 'o', repo: 'r' }],
  ['https://github.com.evil.example/o/r', undefined],
])('the repository of %s', (text, repository) => {
  expect(parseGithubRepoSource(text)).toEqual(repository);
});

test('a path from outside stays inside', () => {
  expect(resolveWithin('/root/a', 'a/../b')).toBe('/root/a/b');
  expect(resolveWithin('/root/a', '.')).toBe('/root/a');
  // `/root/ab` begins with the same characters as `/root/a` but is its neighbour, so comparing the
  // start of the text would not be enough.
  for (const target of ['../x', '/root/ab', '/'])
    expect(() => resolveWithin('/root/a', target)).toThrow('Invalid target path');
});

// A run of other characters becomes one dash, none stays at the ends, and a name with nothing left
// becomes `skill`.
test.each([
  ['My  Skill!', 'My-Skill'],
  ['报表 工具', '报表-工具'],
  ['..', 'skill'],
  ['.hidden', 'hidden'],
  ['web.upgrading', 'web-upgrading'],
  ['a.deleted.123', 'a-deleted-123'],
])('the folder %j becomes %s', (name, folder) => {
  expect(normalizeFolderName(name)).toBe(folder);
});

test('finds git on Windows where it is not on the search path', () => {
  const own = 'C:\\Users\\a\\scoop\\apps\\git\\current\\bin\\git.exe';
  const find = (...files: string[]) =>
    resolveWindowsGitExecutable({
      env: { USERPROFILE: 'C:\\Users\\a' },
      // Just the files passed to `find` exist, so each call shows which candidate is preferred.
      exists: file => files.includes(file),
      onPath: ['C:\\x\\git.cmd', 'C:\\x\\git.exe'],
      shipped: 'D:\\app\\mingit',
    });
  // The installation in the user's folder wins although `git.exe` on the search path exists too.
  expect(find('C:\\x\\git.exe', own)).toBe(own);
  // A `git.cmd` on the search path is passed over in favour of the shipped program.
  expect(find('D:\\app\\mingit\\mingw64\\bin\\git.exe', 'C:\\x\\git.cmd')).toBe(
    'D:\\app\\mingit\\mingw64\\bin\\git.exe',
  );
  expect(find()).toBeUndefined();
});
