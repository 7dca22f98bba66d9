/*
 * Runs the read, write and edit tools against real files, and compares both the answers and what
 * is on the disk afterwards. Each test gets its own run, whose directory starts empty. Files put
 * there with `put` bypass the tools, so they stand for files that others have made or changed,
 * while calls through `run.call` also build up what the session has seen. That is why the order of
 * calls matters in the tests for write and edit.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';

let run: ToolRunInTest;
beforeEach(async () => {
  run = await startToolRun();
});
afterEach(() => run.end());

const put = (name: string, content: string | Buffer) => writeFileSync(join(run.cwd, name), content);
const got = (name: string) => readFileSync(join(run.cwd, name), 'utf8');
const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index + 1}`).join('\n');
/** "中文" in GB18030. */
const chinese = Buffer.from([0xd6, 0xd0, 0xce, 0xc4, 0x0a]);

describe('read', () => {
  // The limits show in the numbers: 5,000 short lines stop at 2,000 lines, and a line of 60,000
  // characters is cut at 50,000, which leaves 10,000. An offset of 0 is taken as 1.
  test.each([
    { name: 'plain', content: 'a\r\nb\n', input: {}, text: 'a\nb' },
    { name: 'empty', content: '', input: {}, text: '(empty file)' },
    {
      name: 'a part',
      content: lines(9),
      input: { offset: 3, limit: 2 },
      text: /^line 3\nline 4\n\[lines 3 to 4 of 9; go on with offset 5\]$/,
    },
    {
      name: 'many lines',
      content: lines(5_000),
      input: {},
      text: /line 2000\n\[lines 1 to 2000 of 5000; go on with offset 2001\]$/,
    },
    {
      name: 'one endless line',
      content: 'x'.repeat(60_000),
      input: {},
      text: /^x{50000}\n\[line 1 goes on for 10000 more characters, which a command can show\]$/,
    },
    { name: 'a part counted from 0', content: 'a\nb\n', input: { offset: 0 }, text: 'a\nb' },
    { name: 'past the end', content: 'a\n', input: { offset: 5 }, text: 'There is no line 5; the file has 1.' },
    { name: 'chinese', content: chinese, input: {}, text: '中文\n[decoded from gb18030]' },
    {
      name: 'latin',
      content: Buffer.from('grün, süß\n', 'latin1'),
      input: {},
      text: 'grün, süß\n[decoded from windows-1252]',
    },
    {
      name: 'damaged',
      content: Buffer.concat([Buffer.from('中文和'), Buffer.from([0xe4]), Buffer.from('英文\n')]),
      input: {},
      text: '中文和\ufffd英文\n[decoded from damaged utf-8]',
    },
    { name: 'wide', content: Buffer.from('\uFEFFwide\n', 'utf16le'), input: {}, text: 'wide\n[decoded from utf-16le]' },
    { name: 'binary', content: Buffer.from([1, 0, 2, 0]), input: {}, text: /binary file of 4 bytes/ },
  ])('shows $name', async ({ content, input, text }) => {
    put('file', content);
    const result = await run.call('read', { path: 'file', ...input });
    if (typeof text === 'string') expect(result.text).toBe(text);
    else expect(result.text).toMatch(text);
  });

  test('finds lines in a huge file without holding it', async () => {
    put('huge.log', `${lines(300_000)}\n`);
    execFileSync('sh', ['-c', 'for i in 1 2 3 4 5 6 7 8; do cat huge.log; done > all.log'], { cwd: run.cwd });
    const result = await run.call('read', { path: 'all.log', offset: 1_200_001, limit: 2 });
    // The note gives no total, because the lines after the page are never counted.
    expect(result.text).toBe('line 1\nline 2\n[lines 1200001 to 1200002; go on with offset 1200003]');
  });

  test('names the target of a link into nowhere', async () => {
    symlinkSync('gone/away', join(run.cwd, 'broken'));
    const { text } = await run.call('read', { path: 'broken' });
    // The target is shown as the link holds it, not resolved to a full path.
    expect(text).toBe('broken is a link to gone/away, which does not exist.');
  });

  test('lists directories and refuses what never ends', async () => {
    mkdirSync(join(run.cwd, 'src/deep'), { recursive: true });
    put('src/a.ts', '');
    expect((await run.call('read', { path: 'src' })).text).toBe('src is a directory with 2 entries:\na.ts\ndeep/');
    // Nobody writes to this pipe, so an attempt to read it would hang the test instead of failing
    // it.
    execFileSync('mkfifo', [join(run.cwd, 'pipe')]);
    expect((await run.call('read', { path: 'pipe' })).text).toBe('pipe is a pipe, which cannot be read.');
    expect((await run.call('read', { path: '/dev/zero' })).text).toBe('/dev/zero is a device, which cannot be read.');
    // A link to itself makes the system report ELOOP.
    symlinkSync('loop', join(run.cwd, 'loop'));
    expect((await run.call('read', { path: 'loop' })).text).toBe('loop: its links lead in a circle.');
    // The names are compared without their extensions, so 'a.js' leads to 'a.ts'.
    expect((await run.call('read', { path: 'src/a.js' })).text).toBe('There is no src/a.js. Did you mean a.ts?');
    expect((await run.call('read', { path: '~' })).text).toContain(`${homedir()} is a directory`);
  });

  test('shows a huge image whole', async () => {
    const own = await startToolRun({ config: { agents: { defaults: { mediaMaxMb: 30 } } } });
    // One MiB above the size up to which files are loaded whole: the type is recognized from the
    // first part, and the complete image needs a second read. The run's own config raises the
    // image limit, so that 17 MiB are allowed.
    const size = 17 * 1024 * 1024;
    writeFileSync(
      join(own.cwd, 'huge.png'),
      Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.alloc(size - 8)]),
    );
    const { content } = await own.call('read', { path: 'huge.png' });
    expect(content[1]).toMatchObject({ type: 'image', data: { length: size } });
    await own.end();
  });

  test('gives images only to models that see, whatever the file is called', async () => {
    // The signature and 20 zeros make 28 bytes; fewer than 12 would not be examined as an image at
    // all.
    const png = Buffer.concat([Buffer.from([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10]), Buffer.alloc(20)]);
    put('shot.txt', png);
    const seen = await run.call('read', { path: 'shot.txt' });
    expect(seen.content[1]).toEqual({ type: 'image', name: 'shot.txt', mimeType: 'image/png', data: png });
    const blind = await run.call('read', { path: 'shot.txt' }, { seesImages: false });
    // Only the text that explains the image is left.
    expect(blind.content).toHaveLength(1);
    // `truncateSync` also lengthens a file, filling it with zeros. The signature stays, so the
    // file is still a PNG but exceeds the image limit of this run.
    truncateSync(join(run.cwd, 'shot.txt'), 6 * 1024 * 1024);
    expect(await run.call('read', { path: 'shot.txt' })).toMatchObject({ isError: true });
  });
});

describe('write', () => {
  test('creates with directories and replaces only what was read and has not changed', async () => {
    expect((await run.call('write', { path: 'a/b.txt', content: 'one' })).text).toBe('Created a/b.txt.');
    // No read is needed in between, since the session knows what it has written itself.
    expect((await run.call('write', { path: 'a/b.txt', content: 'two' })).text).toBe('Replaced a/b.txt.');
    put('theirs', 'precious');
    expect((await run.call('write', { path: 'theirs', content: 'x' })).text).toContain('read it first');
    await run.call('read', { path: 'theirs' });
    // The new content also differs in length, 13 bytes instead of 8, so the change does not show
    // in the time stamp alone.
    put('theirs', 'changed since');
    expect((await run.call('write', { path: 'theirs', content: 'x' })).text).toContain('read it first');
    expect(got('theirs')).toBe('changed since');
    await run.call('read', { path: 'theirs' });
    await run.call('write', { path: 'theirs', content: 'x' });
    expect(got('theirs')).toBe('x');
    // Nothing else may be left in the directory, such as a temporary file from the replacement.
    expect(readdirSync(run.cwd).sort()).toEqual(['a', 'theirs']);
  });

  test('keeps mode, line ends, byte-order mark and links', async () => {
    put('script', '\uFEFFa\r\nb\r\n');
    // An unusual mode, so that a newly created file would not have it by chance.
    chmodSync(join(run.cwd, 'script'), 0o751);
    symlinkSync('script', join(run.cwd, 'link'));
    // Reading and writing both go through the link, yet the content, mark and mode are checked on
    // the file behind it.
    await run.call('read', { path: 'link' });
    await run.call('write', { path: 'link', content: 'c\nd\n' });
    expect(got('script')).toBe('\uFEFFc\r\nd\r\n');
    // The mask drops the bits for the kind of file, which `mode` also holds.
    expect(statSync(join(run.cwd, 'script')).mode & 0o777).toBe(0o751);
  });

  test('leaves the line ends of a file as they were, whatever the model writes', async () => {
    put('file', 'a\nb\n');
    await run.call('read', { path: 'file' });
    await run.call('write', { path: 'file', content: 'c\r\nd\r\n' });
    expect(got('file')).toBe('c\nd\n');
  });

  test('creates what a link leads to, and knows its own files by any way there', async () => {
    mkdirSync(join(run.cwd, 'real'));
    symlinkSync('real', join(run.cwd, 'folder'));
    // The way leads over two links: 'link' names 'folder/target', and 'folder' is 'real', so the
    // file is created as 'real/target'. Neither name of the file exists before the first write.
    symlinkSync('folder/target', join(run.cwd, 'link'));
    expect((await run.call('write', { path: 'link', content: 'one' })).text).toBe('Created link.');
    expect(got('real/target')).toBe('one');
    // 'Replaced' without a read shows that both paths count as the same file.
    expect((await run.call('write', { path: 'folder/target', content: 'two' })).text).toBe('Replaced folder/target.');
    expect(got('link')).toBe('two');
    await run.call('write', { path: 'folder/new', content: 'one' });
    expect((await run.call('write', { path: 'folder/new', content: 'two' })).text).toBe('Replaced folder/new.');
  });

  test('never rewrites a text that is not UTF-8', async () => {
    put('gb.txt', chinese);
    // The file is read first, so the refusal of the write must come from its encoding and not from
    // its being unread.
    await run.call('read', { path: 'gb.txt' });
    const edits = [{ oldText: '中', newText: '日' }];
    for (const result of [
      await run.call('write', { path: 'gb.txt', content: 'x' }),
      await run.call('edit', { path: 'gb.txt', edits }),
    ]) {
      expect(result).toMatchObject({ isError: true });
      expect(result.text).toContain('Convert it first');
    }
    // Compared as bytes, because decoding them as UTF-8 would hide differences.
    expect(readFileSync(join(run.cwd, 'gb.txt'))).toEqual(chinese);
  });
});

describe('edit', () => {
  test('makes all edits or none and shows the changed lines', async () => {
    put('a.ts', 'one\ntwo\nthree\nfour\nfive\nsix\n');
    // The edits are given from bottom to top, but the changed lines come out in the order of the
    // file.
    const result = await run.call('edit', {
      path: 'a.ts',
      edits: [
        { oldText: 'five', newText: '5\n5b' },
        { oldText: 'one', newText: '1' },
      ],
    });
    expect(result.text).toBe('Edited a.ts:\n1: 1\n2: two\n…\n4: four\n5: 5\n6: 5b\n7: six');
    const failed = await run.call('edit', {
      path: 'a.ts',
      edits: [
        { oldText: 'two', newText: '2' },
        { oldText: 'gone', newText: '' },
      ],
    });
    expect(failed.text).toContain('was not changed. Edit 2: oldText is not in the file.');
    // 'two' is still there although the first edit of the failed call would have fitted.
    expect(got('a.ts')).toBe('1\ntwo\nthree\nfour\n5\n5b\nsix\n');
  });

  test('does not count as having seen the file', async () => {
    put('a', 'secret plan\nx\n');
    // The edit succeeds without a read, but shows only the lines around the change. Replacing the
    // whole file must therefore still be refused.
    await run.call('edit', { path: 'a', edits: [{ oldText: 'x', newText: 'y' }] });
    expect(await run.call('write', { path: 'a', content: '' })).toMatchObject({ isError: true });
    expect(existsSync(join(run.cwd, 'a'))).toBe(true);
  });
});
