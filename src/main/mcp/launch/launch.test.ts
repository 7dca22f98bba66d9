import { expect, test } from 'vitest';
import { resolvePackageBin } from './installedPackage';
import { isNpxMcpServer, isRecoverableNodeRuntimeResolutionError } from './launchSource';
import { parseNpxArgs } from './packageSpec';

test.each([
  [['-y', '@scope/pkg', '--port', '1'], '@scope/pkg@latest', ['--port', '1']],
  [['--yes', '@scope/pkg@2'], '@scope/pkg@2', []],
  [['--quiet', 'pkg@'], 'pkg@latest', []],
  [['--', 'pkg@2', '-a', 'b'], 'pkg@2', ['-a', 'b']],
  [['--'], undefined],
  [['--', '-g'], undefined],
  [['-p', 'pkg', 'run'], undefined],
  [['--package=pkg', 'run'], undefined],
  [['./tool'], undefined],
  [['https://a.example/pkg.tgz'], undefined],
  [['git+ssh://a.example/pkg'], undefined],
  [['owner/repository'], undefined],
  [['@scope'], undefined],
  [['@scope/../../pkg'], undefined],
  [[], undefined],
])('npx %j installs %s', (args, installSpec, extraArgs?: string[]) => {
  const wanted = parseNpxArgs(args);
  expect(wanted?.installSpec).toBe(installSpec);
  expect(wanted?.extraArgs).toEqual(extraArgs);
});

test.each([
  ['npx', true],
  [' NPX.cmd ', true],
  ['C:\\node\\npx.cmd', true],
  ['/usr/local/bin/npx', false],
  ['node', false],
])('the command %s is npx: %s', (command, isNpx) => expect(isNpxMcpServer({ command })).toBe(isNpx));

test.each([
  ['a.js', 'a.js'],
  [{ other: 'b.js', server: 'a.js' }, 'a.js'],
  [{ '@scope/server': 'a.js', other: 'b.js' }, 'a.js'],
  [{ first: 'a.js', second: 'b.js' }, 'a.js'],
  [{}, undefined],
  [' ', undefined],
])('of %j the script %s is run', (bin, script) => expect(resolvePackageBin(bin, '@scope/server')).toBe(script));

test('only a missing command of the program itself is worth another try', () => {
  const failed = (error: string) =>
    isRecoverableNodeRuntimeResolutionError({ status: 'failed', error } as Parameters<
      typeof isRecoverableNodeRuntimeResolutionError
    >[0]);
  expect(failed('spawn C:\\data\\cowork\\bin\\node ENOENT')).toBe(true);
  expect(failed('spawn /data/cowork/bin/node ENOENT')).toBe(true);
  expect(failed('spawn npm ENOENT')).toBe(false);
});
