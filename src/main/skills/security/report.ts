/*
 * Turns a list of findings into a scored report and joins several reports into one. `buildReport`
 * drops repeats and `mergeReports` joins lists, then both hand over to `summarize`, which cuts the
 * list, adds up the score and counts per dimension. The cut comes before the scoring, so score and
 * summary describe just the findings that are kept.
 */
import {
  SKILL_SECURITY_SEVERITIES,
  type SkillAuditReport,
  type SkillDimensionSummary,
  type SkillRiskLevel,
  type SkillSecurityFinding,
} from '@shared/skills/security';

export const MAX_FINDINGS = 100;
const MAX_SCORE = 100;
/**
 * Added up per kept finding: three warnings make 15, and two critical ones reach the cap of 100.
 * Info findings are listed but score nothing.
 */
const SEVERITY_SCORES = { info: 0, warning: 5, danger: 20, critical: 50 };

interface ScanResult {
  skillName: string;
  findings: readonly SkillSecurityFinding[];
  scanDurationMs: number;
}

/** Keeps one finding of each rule in each file. */
export function buildReport({ skillName, findings, scanDurationMs }: ScanResult): SkillAuditReport {
  const first = new Map<string, SkillSecurityFinding>();
  for (const finding of findings) {
    const key = `${finding.ruleId}\n${finding.file}`;
    // The first finding wins and the map keeps insertion order, so what the caller puts at the
    // front stays clear of the later cut.
    if (!first.has(key)) first.set(key, finding);
  }
  return summarize({ skillName, findings: [...first.values()], scanDurationMs });
}

/** Returns undefined without reports. */
export function mergeReports(reports: readonly SkillAuditReport[]): SkillAuditReport | undefined {
  if (reports.length < 2) return reports[0];
  const merged = summarize({
    skillName: reports.map(({ skillName }) => skillName).join(', '),
    findings: reports.flatMap(({ findings }) => findings),
    scanDurationMs: reports.reduce((sum, { scanDurationMs }) => sum + scanDurationMs, 0),
  });
  // What was cut off may have been the worst.
  const riskScore = Math.max(merged.riskScore, ...reports.map(report => report.riskScore));
  return { ...merged, riskScore, riskLevel: riskScoreToLevel(riskScore) };
}

function summarize({ skillName, findings, scanDurationMs }: ScanResult): SkillAuditReport {
  const kept = findings.slice(0, MAX_FINDINGS);
  const riskScore = Math.min(
    MAX_SCORE,
    kept.reduce((sum, { severity }) => sum + SEVERITY_SCORES[severity], 0),
  );
  return {
    scannedAt: Date.now(),
    skillName,
    riskLevel: riskScoreToLevel(riskScore),
    riskScore,
    findings: kept,
    dimensionSummary: buildDimensionSummary(kept),
    scanDurationMs,
  };
}

export function riskScoreToLevel(score: number): SkillRiskLevel {
  // The bounds belong to the lower level: 70 is still high, 71 is critical.
  if (score > 70) return 'critical';
  if (score > 30) return 'high';
  if (score > 10) return 'medium';
  return score > 0 ? 'low' : 'safe';
}

function buildDimensionSummary(findings: readonly SkillSecurityFinding[]): SkillDimensionSummary {
  const summary: SkillDimensionSummary = {};
  // Compares positions, so the shared list has to run from mildest to worst.
  const rank = (severity: SkillSecurityFinding['severity']) => SKILL_SECURITY_SEVERITIES.indexOf(severity);
  for (const { dimension, severity } of findings) {
    const { count, maxSeverity } = summary[dimension] ?? { count: 0, maxSeverity: severity };
    summary[dimension] = {
      count: count + 1,
      maxSeverity: rank(severity) > rank(maxSeverity) ? severity : maxSeverity,
    };
  }
  return summary;
}
