/*
 * Turns the text of a `SKILL.md` into the fields of a skill. The front matter is split off first,
 * then the trimmed body becomes the prompt and also supplies a description if none is given.
 */
import { collapseWhitespace } from '../cowork/text';
import { isRecord } from '../json';
import { parseFrontmatter } from './frontmatter';

export interface SkillDefinition {
  name: string;
  description: string;
  isOfficial: boolean;
  version?: string;
  /** The instructions. */
  prompt: string;
}

/** Reads a `SKILL.md`. Without a name in it, the skill is named after its folder. */
export function readSkillDefinition(raw: string, folderName: string): SkillDefinition {
  const { frontmatter, body } = parseFrontmatter(raw);
  const prompt = body.trim();
  // The second fallback is for a name of blanks: " " passes the first test and is empty only after
  // trimming.
  const name = String(frontmatter.name || folderName).trim() || folderName;
  const version = readSkillVersion(frontmatter);
  return {
    name,
    description: String(frontmatter.description || firstParagraph(prompt) || name).trim(),
    isOfficial: [frontmatter.official, frontmatter.isOfficial].some(value => value === true || value === 'true'),
    ...(version && { version }),
    prompt,
  };
}

/** Returns an empty text if there is no version. */
export function readSkillVersion(frontmatter: Record<string, unknown>): string {
  // `metadata.version` counts only if `version` is missing or null. An unusable `version` such as
  // `[1]` hides it and gives an empty text.
  const version = frontmatter.version ?? (isRecord(frontmatter.metadata) ? frontmatter.metadata.version : undefined);
  // YAML reads an unquoted 1.10 as a number, which becomes "1.1". Such versions need quotes.
  return typeof version === 'string' || typeof version === 'number' ? String(version) : '';
}

function firstParagraph(markdown: string): string {
  // Drops lines that start with `#`, so "# Title", a blank line and "Does things." give "Does
  // things."
  const withoutHeadings = markdown.replace(/^#.*$/gm, '').trim();
  return collapseWhitespace(withoutHeadings.split(/\n\s*\n/, 1)[0]!);
}
