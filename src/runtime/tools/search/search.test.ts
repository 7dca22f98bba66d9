/*
 * Covers searching at two levels. The first group feeds tables of inputs straight into the pattern
 * and ignore-file functions. The second starts a fresh tool run for each test, writes a small tree
 * of files into its working directory and calls `grep` or `glob` through the run, so that walking,
 * ignoring, decoding, matching and the wording of the result are tested together. Many results are
 * compared as whole strings, so a change to a message or to the order of lines shows up here.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { globTest, splitPattern } from './globPattern';
import { isIgnored, parseIgnoreFile } from './ignoreRules';

describe('patterns', () => {
  test.each([
    ['*.ts', 'src/deep/a.ts', true],
    ['*.ts', 'a.tsx', false],
    ['src/*.ts', 'src/deep/a.ts', false],
    ['src/**/*.ts', 'src/a.ts', true],
    ['src/**/*.{ts,tsx}', 'src/deep/a.tsx', true],
    ['**/test/**', 'a/test/b/c', true],
    ['./a?.[!b]s', 'ab.ts', true],
    ['./*.ts', 'src/a.ts', false],
    ['a+(b).md', 'a+(b).md', true],
  ])('%s and %s: %s', (pattern, path, expected) => {
    expect(globTest(pattern)(path)).toBe(expected);
  });

  test.each([
    ['src/*.ts', undefined, 'src/*.ts'],
    ['/etc/*.conf', '/etc/', './*.conf'],
    ['/*.txt', '/', './*.txt'],
    ['../lib/**/*.{a,b}', '../lib/', './**/*.{a,b}'],
    ['~/notes.md', '~/', './notes.md'],
    ['C:/*.md', 'C:/', './*.md'],
  ])('%s begins in %s', (pattern, directory, rest) => {
    expect(splitPattern(pattern)).toEqual({ directory, pattern: rest });
  });

  // Order matters here: `!keep.log` has to follow `*.log`, since the last matching rule wins. The
  // final line shows that braces are plain characters in ignore files, so `{a,b}` does not ignore
  // `a`.
  const text = '# comment\n*.log\n!keep.log\n/dist\nbuild/\ndocs/*.pdf\n**/cache/*.tmp\n\\!odd\ntrailing   \n{a,b}\n';
  test.each([
    ['deep/x.log', false, true],
    ['deep/keep.log', false, false],
    ['dist', true, true],
    ['src/dist', true, false],
    ['src/build', true, true],
    ['src/build', false, false],
    ['docs/a.pdf', false, true],
    ['docs/deep/a.pdf', false, false],
    ['x/cache/a.tmp', false, true],
    ['!odd', false, true],
    ['trailing', false, true],
    ['a', false, false],
  ])('%s (directory: %s) is ignored: %s', (path, isDirectory, expected) => {
    // The directory need not exist, because `isIgnored` only cuts its length plus one slash from
    // the path: `/repo/src/dist` is tested as `src/dist`, which the anchored `/dist` does not
    // match.
    const layer = { directory: '/repo', rules: parseIgnoreFile(text) };
    expect(isIgnored(`/repo/${path}`, isDirectory, layer)).toBe(expected);
  });
});

describe('in a directory', () => {
  let run: ToolRunInTest;
  const put = (name: string, content: string | Buffer = 'needle\n') => {
    mkdirSync(dirname(join(run.cwd, name)), { recursive: true });
    writeFileSync(join(run.cwd, name), content);
  };
  beforeEach(async () => {
    run = await startToolRun();
  });
  afterEach(() => run.end());

  test('skips what nobody searches, unless the search begins inside of it', async () => {
    // The `.git` directory marks the top of the repository. A search that begins in `src` climbs
    // up to it and so also reads the outer `.gitignore`; outside a repository, only the rules from
    // `src` downwards would count.
    execFileSync('git', ['init', '-q'], { cwd: run.cwd });
    put('.gitignore', 'out\n*.gen.ts\n');
    // The inner file is asked first. It has a matching rule for `wanted.gen.ts`, which settles
    // that file, but none for `b.gen.ts`, which falls through to `*.gen.ts` in the outer file.
    put('src/.gitignore', '!wanted.gen.ts\n');
    for (const name of ['src/a.ts', 'src/b.gen.ts', 'src/wanted.gen.ts', 'out/a.js', 'node_modules/x/index.js'])
      put(name);
    const found = async (path?: string) => {
      const { text } = await run.call('grep', { pattern: 'needle', path });
      return text.split('\n').sort();
    };
    expect(await found()).toEqual(['src/a.ts:1:needle', 'src/wanted.gen.ts:1:needle']);
    expect(await found('src')).toEqual(['src/a.ts:1:needle', 'src/wanted.gen.ts:1:needle']);
    // `out` is ignored by the outer rules, so beginning there turns skipping off for the whole
    // walk. The same goes for a path with `node_modules` in it.
    expect(await found('out')).toEqual(['out/a.js:1:needle']);
    expect(await found('node_modules/x')).toEqual(['node_modules/x/index.js:1:needle']);
    expect(await found('src/b.gen.ts')).toEqual(['src/b.gen.ts:1:needle']);
  });

  test('follows links once and never in a circle', async () => {
    put('a/file');
    put('../other/file');
    // `a/up` leads back to the root and is dropped because it overlaps the searched directory.
    // `link` leads elsewhere and is followed, but `self` behind it is a link behind a link, so the
    // walk ends there.
    symlinkSync('..', join(run.cwd, 'a/up'));
    symlinkSync('../other', join(run.cwd, 'link'));
    symlinkSync('.', join(run.cwd, '../other/self'));
    expect((await run.call('glob', { pattern: 'file' })).text.split('\n').sort()).toEqual(['a/file', 'link/file']);
  });

  test('looks only as deep as a pattern says', async () => {
    for (const name of ['a.md', 'x/b.md', 'x/y/c.md', 'x/y/z/d.md']) put(name);
    const found = async (pattern: string) => (await run.call('glob', { pattern })).text.split('\n').sort();
    expect(await found(`${run.cwd}/*.md`)).toEqual(['a.md']);
    expect(await found('x/*.md')).toEqual(['x/b.md']);
    // An alternative may itself contain a slash, so the depth has to suffice for the longest one:
    // `x/y/z/d.md` lies one level deeper than `x/y/c.md`.
    expect(await found('x/{y,y/z}/*.md')).toEqual(['x/y/c.md', 'x/y/z/d.md']);
    expect(await found('x/**/*.md')).toEqual(['x/b.md', 'x/y/c.md', 'x/y/z/d.md']);
  });

  test('gives the newest files first', async () => {
    for (const [index, name] of ['old.md', 'new.md', 'middle.md'].entries()) {
      put(name);
      // Explicit times, in seconds, keep the test independent of how fast the files are written.
      // The order 300, 200, 100 differs from both the order of creation and the alphabet, so
      // neither can pass by accident.
      utimesSync(join(run.cwd, name), 0, [100, 300, 200][index]!);
    }
    expect((await run.call('glob', { pattern: '*.md' })).text).toBe('new.md\nmiddle.md\nold.md');
    expect((await run.call('glob', { pattern: '*.rs' })).text).toBe('No file matches.');
  });

  test.each([
    { input: { pattern: 'B' }, text: 'No line matches.' },
    { input: { pattern: 'B', ignoreCase: true }, text: 'f.txt:2:b' },
    { input: { pattern: '^c$', context: 1 }, text: 'f.txt-2-b\nf.txt:3:c\nf.txt-4-d' },
    { input: { pattern: '[ae]', context: 1 }, text: 'f.txt:1:a\nf.txt-2-b\n--\nf.txt-4-d\nf.txt:5:e' },
    { input: { pattern: 'ü', glob: '*.md' }, text: 'g.md:1:grün' },
    { input: { pattern: '中' }, text: 'h.txt:1:中文' },
    { input: { pattern: '(' }, text: /Put a backslash/ },
    { input: { pattern: 'x', path: 'none' }, text: 'There is no file or directory none.' },
  ])('finds $input', async ({ input, text }) => {
    put('f.txt', 'a\r\nb\r\nc\r\nd\r\ne\r\n');
    put('g.md', 'grün\n');
    // These bytes are not valid UTF-8, yet the row for `中` expects them to be read as text.
    put('h.txt', Buffer.from([0xd6, 0xd0, 0xce, 0xc4, 0x0a]));
    // The leading NUL makes the file binary. If it were searched, `B` with `ignoreCase` would
    // report it besides `f.txt`.
    put('binary', Buffer.from([0, 97, 98, 99]));
    const result = await run.call('grep', input);
    if (typeof text === 'string') expect(result.text).toBe(text);
    else expect(result.text).toMatch(text);
  });

  test('searches UTF-16, also behind the first piece, and says that it looks line by line', async () => {
    // Six characters of two bytes make 12 bytes a line, so the file has about 2.4 MB and takes
    // three reads of the 1 MB buffer. Only the first piece holds the byte order mark; the encoding
    // found there must carry over to the others.
    const text = `\uFEFF${'一二三四五\n'.repeat(200_000)}Ċneedle\n`; // the halves of "Ċ" and its neighbour look like a line end
    put('little', Buffer.from(text, 'utf16le'));
    put('big', Buffer.from(text, 'utf16le').swap16());
    const { text: found } = await run.call('grep', { pattern: 'needle' });
    expect(found).toBe('big:200001:Ċneedle\nlittle:200001:Ċneedle');
    // The pattern does match the text of a piece as a whole, but no single line, so the answer
    // explains why nothing was found.
    expect((await run.call('grep', { pattern: '五\\n一' })).text).toMatch(/^No line matches\. Each line is looked at/);
  });

  test('numbers the lines of a file larger than its buffer', async () => {
    // About 4.7 MB, read in five pieces. The number 399999 is right only if the lines of each
    // earlier piece were counted exactly once.
    put('big', `${Array.from({ length: 400_000 }, (_, index) => `line ${index + 1}`).join('\n')}\n`);
    const { text } = await run.call('grep', { pattern: 'line (1|399999)$' });
    expect(text).toBe('big:1:line 1\nbig:399999:line 399999');
    expect((await run.call('grep', { pattern: 'line' })).text).toMatch(/:200:line 200\n\[only the first 200 matches/);
  });

  test('gives no more than one can read', async () => {
    // At 390 characters, a line stays below the 400 at which it would be shortened. 200 matches
    // alone come to 78,000 characters, so the limit on the whole text takes effect, not the one on
    // matches.
    put('wide', `${'x'.repeat(390)}\n`.repeat(5_000));
    const { text } = await run.call('grep', { pattern: 'x', context: 20 });
    expect(text.length).toBeLessThan(50_100);
    expect(text).toMatch(/\n\[the rest is left out; narrow the search down\]$/);
  });

  test('survives a pattern that tries every way to match', async () => {
    // The `!` makes `(a+)+$` fail, and each further `a` doubles the ways to split the row before
    // that is certain. `aaa` in `g` matches at once.
    put('f', `${'a'.repeat(40)}!\n`);
    put('g', 'aaa\n');
    const pattern = '(a+)+$';
    expect((await run.call('grep', { pattern, path: 'f' })).text).toContain('Write it without');
    expect((await run.call('grep', { pattern })).text).toBe('g:1:aaa\n[the pattern takes too long in f: not searched]');
    // An ordinary pattern still finds `f` afterwards, so the interruption leaves nothing behind
    // that would spoil later searches.
    expect((await run.call('grep', { pattern: 'a!' })).text).toContain('f:1:');
  });

  test('finds what stands anywhere in an endless line', async () => {
    put('bundle.min.js', `${'var a=1;'.repeat(100_000)}needle`);
    // `.*needle` matches from the first character on, but an excerpt from there would show only
    // `var a=1;`. The excerpt has to come from around the word itself.
    expect((await run.call('grep', { pattern: '.*needle' })).text).toMatch(/^bundle\.min\.js:1:….*needle…$/);
  });
});
