/**
 * Writes the text that tells a model which skills exist and how to choose one. A fixed head with
 * the rules comes first, then one line for each skill in the order given, then the closing tag.
 */
export interface RoutableSkill {
  id: string;
  name: string;
  description: string;
  /** Absolute path of its `SKILL.md`. */
  skillPath: string;
}

/**
 * The rules refer to the tags `<description>` and `<location>`, so the entries below have to use
 * the same names. The text ends with the opening tag of the list, which the function closes.
 */
const HEAD = `## Skills (mandatory)
Before replying: scan <available_skills> <description> entries.
- If exactly one skill clearly applies: read its SKILL.md at <location> with the Read tool, then follow it.
- If multiple could apply: choose the most specific one, then read/follow it.
- If none clearly apply: do not read any SKILL.md.
- IMPORTANT: If a description contains "Do NOT use" constraints, strictly respect them. If the user's request falls into a "Do NOT" category, treat that skill as non-matching — do NOT read its SKILL.md.
- For the selected skill, treat <location> as the canonical SKILL.md path.
- Resolve relative paths mentioned by that SKILL.md against its directory (dirname(<location>)), not the workspace root.
Constraints: never read more than one skill up front; only read additional skills if the first one explicitly references them.

<available_skills>`;

/**
 * Returns the part of the system prompt that lists the skills and explains how to select one, or null without skills.
 */
export function buildSkillRoutingPrompt(skills: readonly RoutableSkill[]): string | null {
  // Without this, the model would get rules about an empty list.
  if (!skills.length) return null;
  const entries = skills.map(
    ({ id, name, description, skillPath }) =>
      `  <skill><id>${id}</id><name>${name}</name><description>${description}</description><location>${skillPath}</location></skill>`,
  );
  return [HEAD, ...entries, '</available_skills>'].join('\n');
}
