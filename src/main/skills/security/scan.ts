import { TaskTimeout } from '@main/ground/taskThread';
import { type SkillAuditReport, SkillSecurityDimension, type SkillSecurityFinding } from '@shared/skills/security';
import type { SkillWorker } from '../worker/skillWorker';
import { buildReport } from './report';
import type { ScanNews } from './scanner';

/** A pattern can't be interrupted, only the thread that it runs in. */
const SCAN_LIMIT_MS = 6_000;

export async function scanMultipleSkillDirs(worker: SkillWorker, skillDirs: string[]): Promise<SkillAuditReport[]> {
  const reports: SkillAuditReport[] = [];
  for (const directory of skillDirs) reports.push(await scanSkillSecurity(worker, directory));
  return reports;
}

/** Never throws. A scan that fails or takes too long reports what it has found, and that it is incomplete. */
async function scanSkillSecurity(worker: SkillWorker, skillDir: string): Promise<SkillAuditReport> {
  const started = performance.now();
  const findings: SkillSecurityFinding[] = [];
  let skillName = '';
  let file = '';
  let isComplete = true;
  const onNews = (news: ScanNews) => {
    if ('finding' in news) findings.push(news.finding);
    if ('file' in news) file = news.file;
    if ('skillName' in news) skillName = news.skillName;
    if ('incomplete' in news) isComplete = false;
    if ('warning' in news) console.warn(`[SkillSecurity] ${news.warning}`);
  };
  try {
    await worker.run('scan', [skillDir], { limitMs: SCAN_LIMIT_MS, onNews });
  } catch (error) {
    isComplete = false;
    const reason = error instanceof TaskTimeout ? `${file} takes too long` : error;
    console.warn('[SkillSecurity] Scan ended early:', reason);
  }
  return buildReport({
    skillName,
    // First, so that it is not cut off.
    findings: isComplete ? findings : [incomplete(file), ...findings],
    scanDurationMs: Math.round(performance.now() - started),
  });
}

/** Otherwise a text that is made to hold up the scan would pass as safe. */
const incomplete = (file: string): SkillSecurityFinding => ({
  dimension: SkillSecurityDimension.Process,
  severity: 'warning',
  ruleId: 'scan.incomplete',
  file,
  matchedPattern: '',
  description: 'securityFindingScanIncomplete',
});
