/*
 * Walks through a skill's folder, picks the files worth reading and tells what it finds piece by
 * piece through a callback. `collectScannableFiles` chooses the files; `scanSkillFiles` then sends
 * `SKILL.md` to the prompt audit, JavaScript and TypeScript to the script analyser and the
 * patterns, and other files to the patterns alone. The checks are generators, so a finding is
 * passed on before the next pattern is tried. Failures to read become empty results, and limits on
 * size, number and time become findings or a notice that the scan is incomplete.
 */
import fs from 'node:fs';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { SkillSecurityDimension, type SkillSecurityFinding } from '@shared/skills/security';
import { cutEvidence, findLine } from './evidence';
import { scanPromptInjection } from './promptAudit';
import { MAX_FINDINGS } from './report';
import { getRulesForFile } from './rules';
import { loadScriptAnalyser, SCRIPT_ANALYSER_WARNING_MAP, type ScriptAnalyser } from './scriptAnalyser';

const MAX_FILES = 500;
const MAX_FILE_SIZE_BYTES = 512 * 1024;
const SNIFF_LENGTH = 512;
/** After this no further file is started. */
const BUDGET_MS = 4_500;
/**
 * Compared with the whole name, so `.github` is still searched.
 */
const SKIP_DIRS = new Set(['node_modules', '.git', '__pycache__', '.svn', '.hg']);
const JS_EXTENSIONS = new Set(['.js', '.mjs', '.cjs', '.ts', '.mts', '.cts']);
const SCRIPT = /\.([cm]?[jt]s|sh|bash|zsh|py|rb|pl|php|ps1|bat|cmd)$/i;
const INSTALL_SCRIPTS = ['preinstall', 'install', 'postinstall'];

/** Everything that a scan tells, as soon as it is known: a text can keep a pattern busy for ever. */
export type ScanNews =
  | { skillName: string }
  | { file: string }
  | { finding: SkillSecurityFinding }
  /** Not all files were looked at. */
  | { incomplete: true }
  | { warning: string };

/** Reads a skill's files and tells what they could do. Runs nothing of them. */
export async function scanSkillFiles(skillDir: string, tell: (news: ScanNews) => void): Promise<void> {
  const started = performance.now();
  // Told first, so that the report has its name even if the scan is stopped later.
  tell({ skillName: parseSkillName(skillDir) });
  let found = 0;
  const report = (findings: Iterable<SkillSecurityFinding>) => {
    for (const finding of findings) {
      // Counts before repeats are dropped, so 100 findings of one rule in one file use up the
      // limit, too.
      found++;
      tell({ finding });
    }
  };
  try {
    const { files, tooLarge, isComplete } = collectScannableFiles(skillDir);
    report(tooLarge.map(notChecked));
    if (!isComplete) tell({ incomplete: true });
    for (const file of files) {
      // Checked only between files: one that was begun is finished, whatever it yields. The budget
      // is shorter than the limit of the caller in `scan.ts`, which leaves time to end normally
      // and still look at the packages.
      if (performance.now() - started > BUDGET_MS || found >= MAX_FINDINGS) {
        tell({ incomplete: true });
        break;
      }
      // Has to come before the checks, because the caller names this file if one of them takes too
      // long.
      tell({ file });
      const content = readText(path.join(skillDir, file));
      if (content === undefined) continue;
      if (path.basename(file) === SKILL_FILE_NAME) {
        report(scanPromptInjection(content, file));
        continue;
      }
      if (isJavaScript(file)) {
        const analyser = await loadScriptAnalyser(warning => tell({ warning }));
        // Without an analyser the patterns below still run, and with one they run as well, since
        // they look for other things.
        if (analyser) report(scanFileWithScriptAnalyser(analyser, file, content));
      }
      report(scanFileWithRegex(file, content));
    }
    // Read separately because no rule applies to `.json`, so the walk leaves these files out. This
    // also runs after the loop was broken off.
    for (const file of ['package.json', 'scripts/package.json']) report(auditPackageJson(skillDir, file));
  } catch (error) {
    // What was told before the error stays in the report.
    tell({ warning: `Scan error (non-blocking): ${errorText(error)}` });
  }
}

/** Returns the relative paths of texts that could hold something to find, those near the top first. */
export function collectScannableFiles(root: string) {
  const files: string[] = [];
  const tooLarge: string[] = [];
  const queue = [''];
  // The loop also visits what is pushed to the queue while it runs. That gives breadth first, so
  // the files near the top are the ones that remain if the limit is hit.
  for (const directory of queue) {
    for (const entry of list(path.join(root, directory))) {
      if (SKIP_DIRS.has(entry.name)) continue;
      const file = path.join(directory, entry.name);
      if (entry.isDirectory()) queue.push(file);
      if (!entry.isFile() || !(canDoHarm(file) || isChecked(file))) continue;
      const size = measureText(path.join(root, file));
      // Asked before the next line drops the file, otherwise a large script would vanish without a
      // finding.
      if (size > MAX_FILE_SIZE_BYTES && canDoHarm(file)) tooLarge.push(file);
      // A size of 0 stands for empty, binary and unreadable files alike.
      if (!size || size > MAX_FILE_SIZE_BYTES || !isChecked(file)) continue;
      // Comes before the push, so exactly 500 files are still complete and the 501st ends the
      // walk.
      if (files.length === MAX_FILES) return { files, tooLarge, isComplete: false };
      files.push(file);
    }
  }
  return { files, tooLarge, isComplete: true };
}

/** No rule applies to plain texts and tables, of which a skill can have thousands. */
const isChecked = (file: string) =>
  path.basename(file) === SKILL_FILE_NAME || isJavaScript(file) || getRulesForFile(file).length > 0;

const isJavaScript = (file: string) => JS_EXTENSIONS.has(path.extname(file).toLowerCase());

/** Large tables and texts are common in skills and no danger. */
const canDoHarm = (file: string) => path.basename(file) === SKILL_FILE_NAME || SCRIPT.test(file);

/** Otherwise padding would be enough to hide a script from the scan. */
const notChecked = (file: string): SkillSecurityFinding => ({
  dimension: SkillSecurityDimension.Process,
  severity: 'warning',
  ruleId: 'scan.too_large',
  file,
  matchedPattern: '',
  description: 'securityFindingTooLarge',
});

/**
 * A folder that can't be read counts as empty, so a missing skill gives a report without findings.
 */
function list(directory: string): fs.Dirent[] {
  try {
    return fs.readdirSync(directory, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** Returns the size of a text in bytes, and 0 for anything that is none, going by its beginning. */
function measureText(file: string): number {
  // Declared outside the `try` so that `finally` can close it; it stays undefined if opening
  // failed.
  let handle: number | undefined;
  try {
    handle = fs.openSync(file, 'r');
    const { size } = fs.fstatSync(handle);
    const start = Buffer.alloc(SNIFF_LENGTH);
    // Looks only at the bytes that were read. The buffer starts out filled with zeros, so without
    // the cut any text shorter than 512 bytes would be taken for binary.
    return start.subarray(0, fs.readSync(handle, start)).includes(0) ? 0 : size;
  } catch {
    return 0;
  } finally {
    if (handle !== undefined) fs.closeSync(handle);
  }
}

/**
 * Returns undefined on failure, which callers can tell from an empty text.
 */
function readText(file: string): string | undefined {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}

function* scanFileWithRegex(file: string, content: string): Generator<SkillSecurityFinding> {
  const lines = content.split('\n');
  for (const { id: ruleId, dimension, severity, description, patterns } of getRulesForFile(file)) {
    // Several patterns of a rule can each yield a finding. The report keeps the first, so their
    // order decides which line is shown.
    for (const pattern of patterns) {
      const match = findLine(lines, pattern);
      if (!match) continue;
      // Line numbers count from 1, the array from 0.
      const matchedPattern = cutEvidence(lines[match.line - 1]!.trim());
      yield { dimension, severity, ruleId, file, line: match.line, matchedPattern, description };
    }
  }
}

function* scanFileWithScriptAnalyser(
  analyse: ScriptAnalyser,
  file: string,
  content: string,
): Generator<SkillSecurityFinding> {
  // The loop is inside the `try` as well, so an error midway keeps what was already yielded and
  // adds a finding of severity info, which doesn't raise the score.
  try {
    for (const { kind, line, evidence } of analyse(content)) {
      const known = SCRIPT_ANALYSER_WARNING_MAP[kind];
      // Kinds that the map doesn't list are left out of the report.
      if (!known) continue;
      const [dimension, severity] = known;
      yield {
        dimension,
        severity,
        ruleId: `astscan.${kind}`,
        file,
        ...(line && { line }),
        matchedPattern: cutEvidence(evidence),
        description: `securityFindingAstscan_${kind.replaceAll('-', '_')}`,
      };
    }
  } catch (error) {
    yield {
      dimension: SkillSecurityDimension.Process,
      severity: 'info',
      ruleId: 'astscan.parse_error',
      file,
      matchedPattern: cutEvidence(`Parse error: ${errorText(error, 'unknown')}`),
      description: 'securityFindingParseError',
    };
  }
}

/** Finds scripts that run when somebody installs the skill's packages. */
function* auditPackageJson(skillDir: string, file: string): Generator<SkillSecurityFinding> {
  const scripts = readJsonFile(path.join(skillDir, file))?.scripts;
  if (!isRecord(scripts)) return;
  for (const name of INSTALL_SCRIPTS) {
    // Skips scripts that are absent or empty.
    if (!scripts[name]) continue;
    yield {
      dimension: SkillSecurityDimension.Process,
      severity: 'warning',
      ruleId: 'package.install_script',
      file,
      matchedPattern: `${name}: ${cutEvidence(String(scripts[name]))}`,
      description: 'securityFindingInstallScript',
    };
  }
}

function parseSkillName(skillDir: string): string {
  const definition = readText(path.join(skillDir, SKILL_FILE_NAME)) ?? '';
  // `\s*` also crosses line breaks, so a value below its key is found: `name:`, an empty line and
  // `My tool` give `My tool`. Without a name, or without the file, the folder's name is used.
  return /^name:\s*(.+)$/m.exec(definition)?.[1]?.trim() || path.basename(skillDir);
}
