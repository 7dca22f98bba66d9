/*
 * Builds a git repository with a nested one as its submodule, in which filters, diff drivers,
 * hooks and settings each point to a small script. A script does nothing but append its name to a
 * log, so a test can run git code on the folder and then read which programs were started. The
 * constructor does all the work: it commits both repositories while they are still plain, then
 * arms them and changes the files.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** A folder whose `.git` names a program for every occasion, and so does that of its submodule. */
export class HostileRepository {
  private readonly log: string;

  constructor(readonly folder: string) {
    // One log for both repositories: the scripts of the submodule write here too, so `started`
    // doesn't tell which of the two ran a program.
    this.log = join(folder, '.git/ran');
    const inner = join(folder, 'inner');
    for (const root of [folder, inner]) {
      mkdirSync(root, { recursive: true });
      this.git(root, 'init', '--quiet');
      const attributes = '*.txt filter=evil diff=evil\n*.bin diff=own\n*.dat filter=long\n';
      writeFileSync(join(root, '.git/info/attributes'), attributes);
      for (const name of ['a.txt', 'b.bin', 'c.dat']) writeFileSync(join(root, name), 'one\n');
      // The outer repository has to wait: git can record the inner one as a submodule only when
      // that has a commit to point to.
      if (root === folder) continue;
      this.commit(inner);
    }
    writeFileSync(join(folder, '.gitmodules'), '[submodule "inner"]\npath = inner\nurl = ./inner\nignore = none\n');
    this.commit(folder);
    // Arming comes after the commits, or git's own `add` and `commit` would fill the log. The
    // files change from "one" to "two" last, so that both work trees differ from what is committed
    // and git has a reason to filter and compare.
    for (const root of [inner, folder]) {
      this.arm(root);
      for (const name of ['a.txt', 'b.bin', 'c.dat']) writeFileSync(join(root, name), 'two\n');
    }
  }

  /** The programs that were started so far. */
  get started(): string[] {
    // Names in order of their first start, each once. Without a log nothing has run yet.
    return existsSync(this.log) ? [...new Set(readFileSync(this.log, 'utf8').trim().split('\n'))] : [];
  }

  private commit(root: string): void {
    this.git(root, 'add', '--all');
    this.git(root, '-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '--quiet', '--message', 'First');
  }

  private arm(root: string): void {
    // Writes an executable script and returns its path, which serves as the value of a setting
    // below.
    const program = (name: string, file = join(root, '.git', `${name}.sh`)) => {
      writeFileSync(file, `#!/bin/sh\necho ${name} >> '${this.log}'\n`);
      chmodSync(file, 0o755);
      return file;
    };
    // Git finds hooks by their file name in this folder, so they need no setting.
    for (const hook of ['post-index-change', 'reference-transaction']) program(hook, join(root, '.git/hooks', hook));
    const settings = {
      'core.fsmonitor': program('fsmonitor'),
      'core.pager': program('pager'),
      'core.sshCommand': program('ssh'),
      'core.alternateRefsCommand': program('alternates'),
      'filter.evil.clean': program('clean'),
      'filter.evil.smudge': program('smudge'),
      'filter.long.process': program('process'),
      'filter.long.required': 'true',
      'diff.external': program('external'),
      'diff.evil.textconv': program('textconv'),
      'diff.own.command': program('command'),
      'gpg.program': program('gpg'),
      'log.showSignature': 'true',
      'diff.submodule': 'diff',
      'status.submoduleSummary': 'true',
    };
    for (const [key, value] of Object.entries(settings)) this.git(root, 'config', key, value);
  }

  private git(root: string, ...args: string[]): void {
    // Throws when git exits with an error, which stops the construction half-way.
    execFileSync('git', args, { cwd: root, stdio: 'ignore' });
  }
}
