import type { OpenClawConfig, SkillStatusEntry } from '@shared/runtime';
import { buildSkillRoutingPrompt } from '@shared/skills/routingPrompt';
import { type FoundSkill, findSkills } from './findSkills';

export interface SkillTexts {
  /** Its part of the system prompt. */
  prompt?: string;
  /** Goes before the request when the user has named skills for it. */
  note?: string;
}

const isOff = (config: OpenClawConfig, id: string) => config.skills?.entries?.[id]?.enabled === false;
const rootsOf = (config: OpenClawConfig) => config.skills?.load?.extraDirs ?? [];

/** What one run is told of skills; they are looked up afresh each time. */
export async function skillTexts(
  config: OpenClawConfig,
  agentSkills: readonly string[] | undefined,
  requested: readonly string[] = [],
): Promise<SkillTexts> {
  const all = await findSkills(rootsOf(config));
  const offered = all.filter(({ id }) => !isOff(config, id) && (!agentSkills || agentSkills.includes(id)));
  return {
    prompt: buildSkillRoutingPrompt(offered) ?? undefined,
    // What the user asks for by name counts even where it is not offered.
    note: requestedNote(all.filter(({ id }) => requested.includes(id))),
  };
}

function requestedNote(skills: FoundSkill[]): string | undefined {
  if (!skills.length) return undefined;
  const lines = skills.map(({ name, skillPath }) => `- ${name}: ${skillPath}`);
  return `The user wants these skills used. Read them before anything else:\n${lines.join('\n')}`;
}

/** The answer of `skills.status`. */
export async function skillStatus(config: OpenClawConfig): Promise<SkillStatusEntry[]> {
  const skills = await findSkills(rootsOf(config));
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
