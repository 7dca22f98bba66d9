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
