import type { ValueOf } from '../valueOf';

/** What a skill could do to its user. */
export const SkillSecurityDimension = {
  FileAccess: 'file_access',
  DangerousCommand: 'dangerous_command',
  Network: 'network',
  Process: 'process',
  ScreenInput: 'screen_input',
  Payment: 'payment',
  PromptInjection: 'prompt_injection',
  WebContent: 'web_content',
} as const;
export type SkillSecurityDimension = ValueOf<typeof SkillSecurityDimension>;

/** Mildest first. */
export const SKILL_SECURITY_SEVERITIES = ['info', 'warning', 'danger', 'critical'] as const;
export type SkillSecuritySeverity = (typeof SKILL_SECURITY_SEVERITIES)[number];

/** Mildest first. Only "safe" is installed without a question. */
export const SKILL_RISK_LEVELS = ['safe', 'low', 'medium', 'high', 'critical'] as const;
export type SkillRiskLevel = (typeof SKILL_RISK_LEVELS)[number];

export interface SkillSecurityFinding {
  dimension: SkillSecurityDimension;
  severity: SkillSecuritySeverity;
  ruleId: string;
  /** Relative to the skill's folder. */
  file: string;
  /** Counted from 1. Absent if the whole file is meant. */
  line?: number;
  /** The text that was found, cut to its beginning. */
  matchedPattern: string;
  /** Key of the text that explains the finding. */
  description: string;
}

export type SkillDimensionSummary = Partial<
  Record<SkillSecurityDimension, { count: number; maxSeverity: SkillSecuritySeverity }>
>;

/** What a scan found in one or more skills. */
export interface SkillAuditReport {
  scannedAt: number;
  /** Several names are joined by commas. */
  skillName: string;
  riskLevel: SkillRiskLevel;
  /** From 0 to 100. */
  riskScore: number;
  findings: SkillSecurityFinding[];
  dimensionSummary: SkillDimensionSummary;
  scanDurationMs: number;
}
