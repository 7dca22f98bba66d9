/*
 * Builds the part of an agent's prompt that offers a turn's selected skills. Disabled skills and
 * those with a blank path are dropped, and the rest become one XML element each behind fixed
 * instructions. The last line of these instructions opens the list, and the joining function
 * closes it.
 */
import type { SkillRecord } from '@shared/skills/records';
import { escapeXmlText } from '@window/services/xmlText';

type SelectedSkill = Pick<SkillRecord, 'id' | 'name' | 'description' | 'enabled' | 'skillPath'>;

const HEAD = `## Selected skills for this turn
The user selected these skills as preferred candidates for this turn.
If one selected skill clearly applies, read its SKILL.md at <location> before using it.
If no selected skill applies, ignore this block and continue normal automatic skill routing.
If multiple selected skills could apply, choose the most specific one first.
Do not read every selected skill up front. Only read additional skills if the first selected skill explicitly references them.
<path_rules>
  Treat <location> as the canonical SKILL.md path.
  Resolve relative file references from each selected skill against its <directory>.
  Do not assume skills are under the current workspace directory.
</path_rules>

<selected_skills>`;

/** Tells the agent which skills the user has selected for a turn. Returns undefined if none can be used. */
export function buildSelectedSkillRoutingPrompt(skills: readonly SelectedSkill[]): string | undefined {
  const routable = skills.filter(({ enabled, skillPath }) => enabled && skillPath.trim());
  return routable.length ? [HEAD, ...routable.map(describe), '</selected_skills>'].join('\n') : undefined;
}

function describe({ id, name, description, skillPath }: SelectedSkill): string {
  const location = skillPath.trim();
  // Cuts off the last separator, of either kind, and what follows it: `C:\my skills\a\SKILL.md`
  // gives `C:\my skills\a`.
  const directory = location.replace(/[\\/][^\\/]*$/, '');
  // The property names become the tags and their order the order of the lines, so renaming a
  // variable here changes the prompt.
  const lines = Object.entries({ id, name, description, location, directory }).map(
    ([tag, value]) => `    <${tag}>${escapeXmlText(value)}</${tag}>`,
  );
  return ['  <skill>', ...lines, '  </skill>'].join('\n');
}
