import type { OpenClawConfig, SkillStatusEntry } from '@shared/runtime';
import { buildSkillRoutingPrompt } from '@shared/skills/routingPrompt';
import { findSkills } from './findSkills';

const isOff = (config: OpenClawConfig, id: string) => config.skills?.entries?.[id]?.enabled === false;
const allSkills = (config: OpenClawConfig) => findSkills(config.skills?.load?.extraDirs ?? []);

/** The latest section and what it was built from. Most runs need the same one again. */
let latest: { from: readonly unknown[]; section: string | null } = { from: [], section: null };

/** Returns the section of the system prompt about skills. */
export async function skillsPrompt(config: OpenClawConfig, agentSkills?: readonly string[]): Promise<string | null> {
  const skills = await allSkills(config);
  const from = [skills, config, agentSkills];
  if (from.some((part, at) => part !== latest.from[at])) {
    const offered = skills.filter(({ id }) => !isOff(config, id) && (!agentSkills || agentSkills.includes(id)));
    latest = { from, section: buildSkillRoutingPrompt(offered) };
  }
  return latest.section;
}

/**
 * Returns a note about the skills that the user has selected for a request. They need not be among the agent's own, but
 * what is switched off stays so.
 */
export async function requestedSkillsNote(config: OpenClawConfig, ids: readonly string[]): Promise<string | null> {
  const skills = ids.length ? (await allSkills(config)).filter(({ id }) => ids.includes(id) && !isOff(config, id)) : [];
  if (!skills.length) return null;
  const lines = skills.map(({ name, skillPath }) => `- ${name}: ${skillPath}`);
  return [
    'The user has selected these skills for this request. If one clearly applies, read it before using it. If several could, read the most specific one first. Ignore them if none applies.',
    ...lines,
  ].join('\n');
}

/** The answer of `skills.status`. */
export async function skillStatus(config: OpenClawConfig): Promise<SkillStatusEntry[]> {
  const skills = await allSkills(config);
  return skills.map(({ id, directory, name, description }) => ({
    skillKey: id,
    baseDir: directory,
    source: 'openclaw-extra',
    bundled: false,
    name,
    description,
    disabled: isOff(config, id),
  }));
}
