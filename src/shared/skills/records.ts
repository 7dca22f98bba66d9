/** One installed skill, as everybody sees it. */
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
  /** Where its `SKILL.md` lies. */
  skillPath: string;
  version?: string;
}
