import { describe, expect, test } from 'vitest';
import { isPlanModeSafeExecCommand } from './readOnlyCommands';
import { splitPlanModeShellCommands, stripPlanModeNullRedirections } from './shellCommands';
import { getPlanModeBlockedToolReason } from './toolGate';

describe('splitPlanModeShellCommands', () => {
  test.each([
    ['ls -la && git status', ['ls -la', 'git status']],
    ['cat a|wc -l;pwd\nls || ls', ['cat a', 'wc -l', 'pwd', 'ls', 'ls']],
    [`echo 'a;b' "c|d" e\\;f`, [`echo 'a;b' "c|d" e\\;f`]],
    [`echo '$(date)'`, [`echo '$(date)'`]],
    ['echo a#b', ['echo a#b']],
    ['echo "$(date)"', undefined],
    ['echo `date`', undefined],
    ['sleep 9 &', undefined],
    ['ls &> out', undefined],
    ['ls;', undefined],
    ['ls\n', undefined],
    ['echo "a', undefined],
    ['ls \\', undefined],
    ['', undefined],
    ["ls # '\nrm x #'", undefined],
    ['ls () (rm x); ls', undefined],
    ['find . \\( -name a \\)', ['find . \\( -name a \\)']],
  ])('%j', (command, segments) => {
    expect(splitPlanModeShellCommands(command)).toEqual(segments);
  });
});

describe('stripPlanModeNullRedirections', () => {
  test.each([
    ['grep x file 2>/dev/null', 'grep x file'],
    ['ls > NUL 2> $null', 'ls'],
    ['ls >>/dev/null', undefined],
    ['ls >/dev/null.txt', undefined],
    ['cat < in', undefined],
  ])('%j', (segment, rest) => {
    expect(stripPlanModeNullRedirections(segment)).toBe(rest);
  });
});

describe('isPlanModeSafeExecCommand', () => {
  test.each([
    'ls -la && git status',
    'grep -rn "TODO|FIXME" src 2>/dev/null | head -20',
    "find . -name '*.md' -not -path './node_modules/*'",
    'cat src/{a,b}.ts',
    'git -C sub --no-pager log --oneline -5 -STODO --grep "a -o b"',
    'git diff HEAD~1 --stat -- src/o',
    'sort -k2,2 -t, -u "$HOME/x"',
    'sort /opt/words',
    'find ${PWD}/src -path "$HOME/x$"',
    'tree -L 2 -I node_modules',
    "sed -n '10,20p' a.ts",
    "sed -n -e '/^import/,/;$/p' -e '$p' a.ts b.ts",
    'file -b x.png',
  ])('lets through: %s', command => {
    expect(isPlanModeSafeExecCommand(command)).toBe(true);
  });

  test.each([
    undefined,
    'ls; rm x',
    '/tmp/ls',
    'X=1 ls',
    'find . -delete',
    'find . -exec rm {} +',
    'find . -okdir rm {} +',
    'find . "-delete"',
    'find . -del\\ete',
    `find . \${X:--delete}`,
    "find . $'-delete'",
    'find . {-delete,-print}',
    'find . $X-delete',
    'find . -de${X}lete',
    'echo -oout; sort in $_',
    'git -C $X log push',
    'sort -o out in',
    'sort -oout in',
    'sort -ro out in',
    'sort --outp=out in',
    'sort --compress-program=x in',
    'tree -o x',
    'tree -aR -L 1',
    'file -C -m magic',
    'git commit -m x',
    'git -c core.pager=x log',
    'git diff --output=x',
    'git diff "--output=x"',
    'git diff --ext-diff',
    'git diff --submodule=diff',
    'git status --ignore-submodules=none',
    'git show --textconv x',
    'git grep -Ox y',
    'git grep -nO y',
    'git grep --open-files-in-pager=x y',
    "sed -i 's/a/b/' x",
    "sed -n 'w out' x",
    "sed -n '1e rm x' x",
    "sed -n '1p;w out' x",
    'sed -f script x',
  ])('refuses: %s', command => {
    expect(isPlanModeSafeExecCommand(command)).toBe(false);
  });
});

describe('getPlanModeBlockedToolReason', () => {
  test.each([
    [' Write ', {}, 'blocked mutating tool  Write '],
    ['read', {}, undefined],
    ['server__write', {}, undefined],
    ['exec', { command: 'ls' }, undefined],
    ['exec', { command: 'npm test' }, 'blocked shell command in plan mode'],
    ['exec', undefined, 'blocked shell command in plan mode'],
  ])('%j %j', (tool, args, reason) => {
    expect(getPlanModeBlockedToolReason(tool, args)).toBe(reason);
  });
});
