import type { ValueOf } from '../valueOf';
import type { SkillAuditReport } from './security';

/** An installed skill. */
export interface SkillRecord {
  /** The name of its folder. */
  id: string;
  name: string;
  description: string;
  enabled: boolean;
  isOfficial: boolean;
  isBuiltIn: boolean;
  updatedAt: number;
  /** The instructions. */
  prompt: string;
  /** Path of its `SKILL.md`. */
  skillPath: string;
  version?: string;
}

/** What the user decides about skills that could do harm. */
export const SkillInstallAction = { Install: 'install', InstallDisabled: 'installDisabled', Cancel: 'cancel' } as const;
export type SkillInstallAction = ValueOf<typeof SkillInstallAction>;

/**
 * The answer of an installation or an upgrade. With a report it waits for the user's decision, which is sent with
 * `pendingInstallId`. Otherwise `skills` lists everything that is installed now. Both are missing if the user cancelled.
 */
export interface SkillDownloadSuccess {
  success: true;
  skills?: SkillRecord[];
  auditReport?: SkillAuditReport;
  pendingInstallId?: string;
}

export type SkillDownloadResult = SkillDownloadSuccess | { success: false; error: string };

/** A skill that the runtime has and the user's folder hasn't. */
export interface DetectedRuntimeSkill {
  name: string;
  description: string;
  skillKey: string;
  baseDir: string;
  disabled: boolean;
}
