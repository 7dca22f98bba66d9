/*
 * Checks the scan from end to end, with skills written into a temporary room and scanned through
 * its worker, and the walk over files and the arithmetic of reports on their own. The tests share
 * one room, so each writes to folders of its own below `sources`. Most cases sit right at a limit
 * that the scanner or the report sets.
 */
import fs from 'node:fs';
import { createSkillRoom } from '@support/skillRoom';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildReport, mergeReports, riskScoreToLevel } from './report';
import { scanMultipleSkillDirs } from './scan';
import { collectScannableFiles } from './scanner';

let room: ReturnType<typeof createSkillRoom>;
beforeAll(() => {
  room = createSkillRoom();
});
afterAll(() => room.close());

/**
 * Passes a single folder, so there is exactly one report to take.
 */
const scan = async (name: string) => (await scanMultipleSkillDirs(room.worker, [room.at('sources', name)]))[0]!;

test('reads texts up to half a megabyte, and follows no link', () => {
  const put = (name: string, content: string | Buffer) => room.write(`sources/files/${name}`, content);
  put('empty.sh', '');
  // 524,288 is 512 * 1024, the largest size that is still read. One byte more is reported as too
  // large for a script, but not for a table such as `large.csv`.
  put('largest.sh', 'a'.repeat(524_288));
  put('too-large.sh', 'a'.repeat(524_289));
  put('large.csv', 'a'.repeat(524_289));
  // The zero is the 512th byte, the last one that is looked at, so the file counts as binary. In
  // `late-zero.sh` it comes one byte later and goes unnoticed.
  put('binary.sh', Buffer.concat([Buffer.alloc(511, 'a'), Buffer.alloc(1)]));
  put('late-zero.sh', Buffer.concat([Buffer.alloc(512, 'a'), Buffer.alloc(1)]));
  put('node_modules/a.sh', 'x');
  put('.github/a.sh', 'x');
  // A directory entry for a link is neither file nor directory, so the walk passes it by.
  fs.symlinkSync(room.at('home'), room.at('sources/files/link'));
  const { files, tooLarge } = collectScannableFiles(room.at('sources/files'));
  expect(files.sort()).toEqual(['.github/a.sh', 'largest.sh', 'late-zero.sh']);
  expect(tooLarge).toEqual(['too-large.sh']);
});

test('reports what scripts and packages do', async () => {
  // The name stands two lines below its key, and the spaces around it must go.
  room.write('sources/tool/SKILL.md', 'name:\n\n  My tool \n');
  // `with` is a syntax error in strict mode, so this also shows that plain scripts can be parsed.
  room.write('sources/tool/index.js', 'with ({}) {}\neval("1");\nfetch("http://1.2.3.4/x");');
  room.write('sources/tool/broken.js', 'const = ;');
  // Both scripts are found, but they share rule and file, so the report keeps just the first.
  room.write('sources/tool/package.json', '{"scripts":{"preinstall":"node a","postinstall":"node b"}}');
  const { findings, skillName, dimensionSummary } = await scan('tool');
  expect(skillName).toBe('My tool');
  expect(findings.map(({ ruleId, file, line, matchedPattern }) => [ruleId, file, line, matchedPattern]).sort()).toEqual(
    [
      ['astscan.parse_error', 'broken.js', undefined, expect.stringContaining('Parse error: ')],
      ['astscan.shady-link', 'index.js', 3, 'http://1.2.3.4/x'],
      ['astscan.unsafe-stmt', 'index.js', 2, 'eval'],
      ['package.install_script', 'package.json', undefined, 'preinstall: node a'],
    ],
  );
  // The parse error counts as info and the install script as a warning.
  expect(dimensionSummary.process).toEqual({ count: 2, maxSeverity: 'warning' });
});

test('many harmless findings do not hide what comes after them', async () => {
  room.write('sources/flood/SKILL.md', 'x');
  // All 120 findings come from one file, as the limit of 100 is checked between files. The scan
  // then stops before `z/b.sh`, and the repeats shrink to a single finding behind the notice.
  room.write('sources/flood/a.js', 'JSON.stringify(process.env);'.repeat(120));
  fs.mkdirSync(room.at('sources/flood/z'));
  room.write('sources/flood/z/b.sh', 'rm -rf /');
  expect(await scan('flood')).toMatchObject({ riskLevel: 'low', findings: [{ ruleId: 'scan.incomplete' }, {}] });
});

test('a script cannot hide behind its size', async () => {
  room.write('sources/padded/SKILL.md', 'x');
  room.write('sources/padded/clean.sh', `#${' '.repeat(600_000)}\nrm -rf ~`);
  expect((await scan('padded')).findings).toMatchObject([{ ruleId: 'scan.too_large', file: 'clean.sh' }]);
});

test('hundreds of texts are harmless, and of so many scripts some were not checked', async () => {
  for (const [name, ending] of [
    ['notes', 'md'],
    ['scripts', 'sh'],
  ]) {
    room.write(`sources/${name}/SKILL.md`, 'x');
    // Together with `SKILL.md` these are 502 files. Notes have no rules and don't count towards
    // the limit of 500, scripts do.
    for (let number = 0; number < 501; number++) room.write(`sources/${name}/${number}.${ending}`, 'echo hello');
  }
  expect((await scan('notes')).findings).toEqual([]);
  expect((await scan('scripts')).findings).toMatchObject([{ ruleId: 'scan.incomplete' }]);
});

test('a missing folder is harmless', async () => {
  expect(await scan('nowhere')).toMatchObject({ riskLevel: 'safe', riskScore: 0, findings: [], skillName: 'nowhere' });
});

test('counts severities, and keeps the worst when reports are merged', () => {
  // Numbers the rule ids, as findings with the same id and file would be merged into one.
  const report = (severity: 'info' | 'warning' | 'danger' | 'critical', count: number) =>
    buildReport({
      skillName: severity,
      scanDurationMs: 1,
      findings: Array.from({ length: count }, (_, index) => ({
        dimension: 'network' as const,
        severity,
        ruleId: `${index}`,
        file: 'a',
        matchedPattern: '',
        description: '',
      })),
    });
  const scores = [report('info', 9), report('warning', 3), report('critical', 1), report('critical', 2)];
  expect(scores.map(({ riskScore, riskLevel }) => [riskScore, riskLevel])).toEqual([
    [0, 'safe'],
    [15, 'medium'],
    [50, 'high'],
    [100, 'critical'],
  ]);
  expect([1, 10, 11, 30, 31, 70, 71].map(riskScoreToLevel)).toEqual([
    'low',
    'low',
    'medium',
    'medium',
    'high',
    'high',
    'critical',
  ]);
  expect(mergeReports([])).toBeUndefined();
  expect(mergeReports([scores[0]!])).toBe(scores[0]);
  // The 100 info findings fill the list and push out the critical one. Its 50 points survive
  // because the merged score is never below that of a single report.
  const merged = mergeReports([report('info', 100), report('critical', 1)]);
  expect(merged).toMatchObject({ riskScore: 50, skillName: 'info, critical', scanDurationMs: 2 });
  expect(merged?.findings).toHaveLength(100);
});
