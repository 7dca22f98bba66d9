/*
 * Works out the settings of one agent from its own entry first and the shared defaults second, and
 * makes its paths absolute.
 */
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { MAIN_AGENT_ID, type OpenClawConfig } from '@shared/runtime';

/** The settings of an agent, merged with the defaults. */
export interface AgentSettings {
  id: string;
  name: string;
  workspace: string;
  /** The directory for runs that don't name one. */
  cwd: string;
  model?: string;
  skills?: string[];
}

export function agentSettings(config: OpenClawConfig, id: string, stateDir: string): AgentSettings {
  const defaults = config.agents?.defaults ?? {};
  const own = config.agents?.list?.find(agent => agent.id === id);
  // The default workspace is for the main agent only. An agent `a` without a path of its own gets
  // `workspace-a` in the state directory.
  const workspace = absolute(
    own?.workspace ?? (id === MAIN_AGENT_ID ? defaults.workspace : undefined) ?? join(stateDir, `workspace-${id}`),
  );
  const cwd = own?.cwd ?? defaults.cwd;
  return {
    id,
    name: own?.identity?.name ?? own?.name ?? id,
    workspace,
    cwd: cwd ? absolute(cwd) : workspace,
    model: own?.model?.primary || defaults.model?.primary || undefined,
    skills: own?.skills,
  };
}

export function absolute(path: string): string {
  // `~` and `~/x` lead to the home directory, but `~x` is an ordinary relative name.
  return resolve(path.replace(/^~(?=$|[/\\])/, homedir()));
}
