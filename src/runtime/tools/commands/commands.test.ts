/*
 * Runs real shell commands through the `exec` and `process` tools and checks their text, exit
 * codes, files and surviving processes. Each test gets a fresh tool run, which is ended
 * afterwards. A crash is imitated with a detached shell and records written by hand, and planning
 * is tried on a repository that notes which of its programs were started.
 */
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { HostileRepository } from '@support/hostileRepository';
import { startToolRun, type ToolRunInTest } from '@support/toolRun';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createToolbox } from '..';
import { isLeftover } from './processes';

let run: ToolRunInTest;
beforeEach(async () => {
  run = await startToolRun();
});
afterEach(() => run.end());

/**
 * Signal 0 only asks whether the process exists. A zombie still answers, so the state after the
 * name in `/proc` is read too, and Z counts as dead. Without `/proc` the read throws and
 * everything looks dead, so these tests need Linux.
 */
const alive = (pid: number) => {
  try {
    process.kill(pid, 0);
    return !/^\d+ \(.*\) Z/.test(readFileSync(`/proc/${pid}/stat`, 'utf8'));
  } catch {
    return false;
  }
};

describe('exec', () => {
  // A shell ended by a signal reports 128 plus its number, so TERM gives 128 + 15 = 143. Carriage
  // returns overwrite the line, leaving only 100% of the three steps. `cat` ends at once because
  // there is no input, and `-t 1` fails because the output is a pipe.
  test.each([
    { command: 'echo out; echo err >&2; echo more', text: 'out\nerr\nmore', exitCode: 0 },
    { command: 'true', text: '(no output)', exitCode: 0 },
    { command: 'echo broken; exit 3', text: 'broken\n[exit code 3]', exitCode: 3 },
    { command: 'kill -TERM $$', text: '[exit code 143]', exitCode: 143 },
    {
      command: 'printf "\\033[31mred\\033[0m\\n10%%\\r55%%\\r100%%\\ndone\\r\\n"',
      text: 'red\n100%\ndone',
      exitCode: 0,
    },
    { command: 'cat; [ -t 1 ] || echo "$PAGER $TERM $GIT_TERMINAL_PROMPT"', text: 'cat dumb 0', exitCode: 0 },
    { command: '[[ 1 -lt 2 ]] && echo "it\'s $0"', text: "it's /usr/bin/bash", exitCode: 0 },
  ])('runs $command', async ({ command, text, exitCode }) => {
    const result = await run.call('exec', { command });
    expect(result.text).toBe(text);
    expect(result.details).toMatchObject({ exitCode });
    // A good result may lack `isError`. Any exit code but 0 makes it an error.
    expect(result.isError ?? false).toBe(exitCode !== 0);
  });

  test('runs in the directory asked for and refuses one that is none', async () => {
    expect((await run.call('exec', { command: 'mkdir -p sub && pwd' })).text).toBe(run.cwd);
    expect((await run.call('exec', { command: 'pwd', cwd: 'sub' })).text).toBe(join(run.cwd, 'sub'));
    expect(await run.call('exec', { command: 'pwd', cwd: 'none' })).toMatchObject({ isError: true });
  });

  test('lets a long command go on, tells its new output and ends it', async () => {
    // After 0.1 s only `one` is out. `two` follows at about 0.4 s, within the 0.6 s that the poll
    // below waits, and the last sleep keeps the command running.
    const first = await run.call('exec', { command: 'echo one; sleep 0.4; echo two; sleep 60', waitSeconds: 0.1 });
    const sessionId = first.details!.sessionId as string;
    expect(first.text).toMatch(new RegExp(`^one\\n\\[still running after 0 s; sessionId ${sessionId}\\]$`));
    expect((await run.call('process', { action: 'list' })).text).toContain(`${sessionId} running: echo one`);

    const second = await run.call('process', { action: 'poll', sessionId, waitSeconds: 0.6 });
    // Starts with `two`, because a poll tells only what the model has not seen yet.
    expect(second.text).toMatch(/^two\n\[still running/);
    expect((await run.call('process', { action: 'kill', sessionId })).text).toBe(`[${sessionId} was killed]`);
    expect((await run.call('process', { action: 'list' })).text).toBe('No command is running.');
    // A killed command is forgotten, so its id is now unknown.
    expect(await run.call('process', { action: 'poll', sessionId })).toMatchObject({ isError: true });
  });

  test('says how a command ended that nobody waited for', async () => {
    const { details } = await run.call('exec', { command: 'sleep 0.2; echo late; exit 3', waitSeconds: 0 });
    const list = async () => (await run.call('process', { action: 'list' })).text;
    // Asked more often, it would be refused for repeating itself.
    await expect
      .poll(list, { interval: 400, timeout: 5_000 })
      .toBe(`${details!.sessionId} ended with exit code 3: sleep 0.2; echo late; exit 3`);
    // The result waits to be read after the end, and the failure is reported here although `exec`
    // returned long before.
    const end = await run.call('process', { action: 'poll', sessionId: details!.sessionId });
    expect(end).toMatchObject({ text: 'late\n[exit code 3]', isError: true });
  });

  test("ends with the shell, not with a server that holds its output; the server lives until the session's end", async () => {
    const started = Date.now();
    const result = await run.call('exec', { command: 'sleep 60 & echo "pid $!"' });
    // The background sleep holds the output pipe open for 60 s. Waiting for the pipe to close
    // would take that long, so 20 s tells the two apart even on a slow machine.
    expect(Date.now() - started).toBeLessThan(20_000);
    const pid = Number(/pid (\d+)/.exec(result.text)![1]);
    expect(result.text).toContain('something it started still runs');
    expect(alive(pid)).toBe(true);
    // The shell is gone by now, so the server can only be reached through its process group.
    run.toolbox.endSession('agent:main:test');
    await expect.poll(() => alive(pid)).toBe(false);
  });

  test('is killed by a stop with all its children, and let go on by a steer', async () => {
    // `$$` prints the pid of the shell, which is checked below. The pipe adds children to its
    // group.
    const stopped = run.call('exec', { command: 'echo $$; sleep 60 | sleep 60' });
    // The file shows that the command has been recorded. The pause after it gives the shell time
    // to print its pid.
    await expect.poll(() => readdirSync(join(run.home, 'commands')).length).toBe(1);
    await new Promise(resolve => setTimeout(resolve, 100));
    run.stop.abort();
    const result = await stopped;
    expect(result.text).toMatch(/^\d+\n\[stopped\]$/);
    expect(alive(Number.parseInt(result.text, 10))).toBe(false);
    // Neither a record nor an output file stays behind.
    expect(readdirSync(join(run.home, 'commands'))).toEqual([]);

    // Only the steer signal fires here. The call returns early, but the command goes on.
    const steer = new AbortController();
    const context = { stopped: new AbortController().signal, steered: steer.signal };
    const steered = run.call('exec', { command: 'sleep 60' }, context);
    setTimeout(() => steer.abort(), 50);
    expect((await steered).text).toContain('still running');
  });

  test('shows both ends of a flood and keeps the whole in a file', async () => {
    const result = await run.call('exec', { command: 'seq 1 200000; echo last' });
    expect(result.text.length).toBeLessThan(51_000);
    expect(result.text).toMatch(/^1\n2\n3\n/);
    expect(result.text).toMatch(/\n200000\nlast\n\[whole output: .*\]$/);
    const file = result.details!.outputPath as string;
    expect(statSync(file).mode & 0o777).toBe(0o600);
    // 200,000 numbers and `last` make 200,001 lines, and splitting adds an empty piece after the
    // final line break.
    expect(readFileSync(file, 'utf8').split('\n')).toHaveLength(200_002);
  });

  test('cuts a flood between characters, never through them', async () => {
    // Each line takes 13 bytes, four characters of three and a line break. `head` passes 153,846
    // whole lines and then two bytes of the next character, so the output even ends inside one.
    // The leading `a` shifts all positions by two bytes.
    const { text } = await run.call('exec', { command: 'echo a; yes 中文字符 | head -c 2000000' });
    expect(text).toMatch(/^a\n中文字符\n/);
    // The closing note is taken off first. A replacement character anywhere in the rest would fail
    // the match.
    expect(text.replace(/\n\[.*/g, '')).toMatch(/^[a中文字符\n]+$/);
  });

  test('reports what comes while it runs', async () => {
    await run.call('exec', { command: 'echo a; sleep 0.7; echo b; sleep 0.6' });
    expect(run.updates[0]).toBe('a\n');
    // An update repeats everything so far, not just what is new.
    expect(run.updates.at(-1)).toBe('a\nb\n');

    await run.call('exec', { command: 'seq 1 20000; for i in 1 2 3 4 5 6; do echo more $i; sleep 0.1; done' });
    expect(run.updates.at(-1)).toMatch(/\n19999\n20000\nmore 1\n/);
    // For a flood, the update is held at 10,000 characters and shows the latest ones.
    expect(run.updates.at(-1)).toHaveLength(10_000);
  });

  test('makes a line of any length readable at once', async () => {
    // The 250,000 characters have no line break after them, so the output must not wait for one to
    // show them.
    const { text } = await run.call('exec', {
      command: 'printf "1%%\\r2%%\\n"; head -c 250000 /dev/zero | tr "\\0" x',
    });
    expect(text).toMatch(/^2%\nx{100}/);
  });

  test('is refused where a sandbox is asked for', async () => {
    // This second run is not known to afterEach, so the test ends it itself.
    const sandboxed = await startToolRun({ config: { agents: { defaults: { sandbox: { mode: 'all' } } } } });
    expect(await sandboxed.call('exec', { command: 'touch made' })).toMatchObject({ isError: true });
    // The missing file proves that the command was never run, not merely reported as refused.
    expect(existsSync(join(sandboxed.cwd, 'made'))).toBe(false);
    await sandboxed.end();
  });
});

describe('after a crash', () => {
  test('ends what was left behind and drops week-old output', async () => {
    const directory = join(run.home, 'commands');
    // The leader has ended already; what it left in the background still runs in its group.
    const shell = spawn('sh', ['-c', 'sleep 60 & echo $!'], { detached: true, stdio: ['ignore', 'pipe', 'ignore'] });
    // This is the pid of the sleep, not of the shell.
    const left = Number(await new Promise(resolve => shell.stdout.once('data', resolve)));
    // The record names the shell, which leads the group. Only a kill of the whole group reaches
    // the sleep.
    writeFileSync(join(directory, 'a.json'), JSON.stringify({ pid: shell.pid, startedAt: Date.now() }));
    // Broken JSON must not stop the cleaning; the file is just deleted.
    writeFileSync(join(directory, 'b.json'), 'half a rec');
    for (const name of ['old.log', 'new.log']) writeFileSync(join(directory, name), 'x');
    const lastMonth = Date.now() / 1_000 - 30 * 24 * 3_600;
    // utimes expects seconds, hence the division above. Thirty days are well past the seven that
    // output is kept.
    utimesSync(join(directory, 'old.log'), lastMonth, lastMonth);

    // A second toolbox on the same home plays the next start. Its cleaning goes on in the
    // background, so the results are polled.
    const toolbox = createToolbox({ home: run.home, approvals: run.approvals, browser: run.browser });
    await expect.poll(() => alive(left)).toBe(false);
    await expect.poll(() => readdirSync(directory)).toEqual(['new.log']);
    toolbox.dispose();
  });

  // Times are in milliseconds: the process in `row` started 5 s after the machine.
  const booted = 1_000_000;
  const row = { pid: 7, group: 7, dead: false, startedAt: booted + 5_000 };
  // A start recorded 100 ms off still counts as the same process, one 55 s off does not. If the
  // leader has ended, a living child in group 7 is enough, while a dead row counts for nothing.
  test.each([
    ['the same process', booted + 5_100, [row], true],
    ['another that got its number', booted + 60_000, [row], false],
    ['one from before a restart of the machine', booted - 5_000, [row], false],
    ['a child in its group', booted + 5_000, [{ ...row, pid: 8 }], true],
    ['only a dead one', booted + 5_000, [{ ...row, dead: true }], false],
    ['nothing', booted + 5_000, [], false],
  ])('%s: %s', (_name, startedAt, rows, expected) => {
    expect(isLeftover({ pid: 7, startedAt }, rows, booted)).toBe(expected);
  });
});

describe('while the agent only plans', () => {
  const plan = (command: string) => run.call('exec', { command }, { readOnly: true });

  test('git starts no program that a repository names', async () => {
    const repository = new HostileRepository(run.cwd);
    // The two `--no-` options keep git from using external diff and text conversion programs,
    // which a repository can name in its settings.
    const commands = [
      'git status',
      'git diff --no-ext-diff --no-textconv',
      'git log --oneline --stat',
      'git log -p --no-ext-diff --no-textconv',
      'git log --format=%G? --alternate-refs -p --no-ext-diff --no-textconv',
      'git show HEAD --no-ext-diff --no-textconv',
      'git blame --no-textconv a.txt',
      'git grep two',
      'git cat-file --filters HEAD:a.txt',
      'git ls-files -m',
      'git describe --always --dirty',
      'git -C inner status && git -C inner diff --no-ext-diff --no-textconv',
    ];
    for (const command of commands) {
      // The command stands on both sides only so that a failure names it.
      expect([command, await plan(command), repository.started]).toEqual([
        command,
        expect.not.objectContaining({ isError: true }),
        [],
      ]);
    }
    // The real change must still be shown, not an empty diff.
    expect((await plan('git diff --no-ext-diff --no-textconv')).text).toContain('+two');
    // Outside planning, the same `git status` does start a program. This proves that the
    // repository would have noticed one above.
    await run.call('exec', { command: 'git status' });
    expect(repository.started).toContain('fsmonitor');
  });

  // None of these carries the options that the cases above needed. The last hides the git call
  // behind a plain `cat` and aims it at an inner repository.
  test.each([
    'git diff',
    'git log -p',
    'git show',
    'git blame a.txt',
    'git status -sv',
    'cat a.txt && git -C inner diff --stat',
  ])('says how to call %s where the repository shows differences by its own programs', async command => {
    const repository = new HostileRepository(run.cwd);
    const result = await plan(command);
    expect([result.isError, result.text]).toEqual([true, expect.stringContaining('--no-textconv')]);
    // The refusal has to come before git runs, since even a failed call could have started
    // something.
    expect(repository.started).toEqual([]);
  });

  test('leaves other repositories as they are', async () => {
    // `one` is staged and `two` only in the working file, so a plain diff has something to show.
    // With no programs named here, it needs no extra options.
    const command = 'git init -q . && echo one > a.txt && git add . && echo two > a.txt';
    await run.call('exec', { command });
    expect((await plan('git diff')).text).toContain('+two');
  });
});
