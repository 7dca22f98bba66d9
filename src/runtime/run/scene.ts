/*
 * Gathers what a model call needs for one session. setScene resolves the agent from the session
 * key first, because the model, working directory, prompt and tools all depend on its settings.
 * Most values are fixed when the scene is built; the tools, however, get functions that look the
 * session up again when called, so they see changes made during the run.
 */
import { mkdirSync } from 'node:fs';
import type { ModelThinkingLevel } from '@shared/providers/thinkingProfiles';
import { type OpenClawConfig, RunObstacle } from '@shared/runtime';
import { type AgentSettings, absolute, agentSettings } from '../config/agent';
import { helpingAgents } from '../helpers/agents';
import type { Helpers } from '../helpers/Helpers';
import { HELPER_PROMPT } from '../helpers/words';
import { isMemoryOff } from '../memory/files';
import { findModel, type Model } from '../models/catalog';
import { thinkingLevelFor } from '../models/thinking';
import type { Services } from '../services';
import { type StoredMessage, saidByUser } from '../sessions/message';
import { agentIdOf } from '../sessions/sessions';
import type { Transcript } from '../sessions/transcript';
import { skillsPrompt } from '../skills';
import type { Tool } from '../tools/types';
import { systemPrompt } from './context/systemPrompt';
import type { RunEvents } from './events';
import { changeGoal } from './goals';
import type { Run } from './Run';

/** Everything a model call for a session needs. */
export interface Scene {
  services: Services;
  config: OpenClawConfig;
  sessionKey: string;
  transcript: Transcript;
  /** The user's latest message when the scene was created. */
  request?: StoredMessage;
  agent: AgentSettings;
  cwd: string;
  model: Model;
  level: ModelThinkingLevel;
  system: string;
  tools: readonly Tool[];
}

/** Everything the steps of a run need. */
export interface RunScene extends Scene {
  run: Run;
  events: RunEvents;
  helpers: Helpers;
}

interface SceneOptions {
  /** The working directory, unless it is the agent's. */
  cwd?: string;
  /** Whether the run works for another agent. */
  helping?: boolean;
  /** Whether nobody is there to answer questions. */
  unwatched?: boolean;
}

/**
 * `unwatched` follows `helping` unless it is given: `{ helping: true }` makes both true, while `{
 * unwatched: true }` leaves `helping` false. Rejects if no model is chosen, before any directory
 * is made.
 */
export async function setScene(
  services: Services,
  config: OpenClawConfig,
  sessionKey: string,
  { cwd: ownCwd, helping = false, unwatched = helping }: SceneOptions = {},
): Promise<Scene> {
  const { sessions, stateDir } = services;
  const agentId = agentIdOf(sessionKey);
  const agent = agentSettings(config, agentId, stateDir);
  const model = modelOf(services, config, sessionKey, agent);
  const cwd = ownCwd ? absolute(ownCwd) : agent.cwd;
  // With `recursive`, a directory that already exists is no error.
  mkdirSync(cwd, { recursive: true });
  const transcript = sessions.transcript(sessionKey);
  const skills = await skillsPrompt(config, agent.skills);
  const system = await systemPrompt({ agent, cwd, skills, withoutMemory: isMemoryOff(stateDir) });

  return {
    services,
    config,
    sessionKey,
    transcript,
    request: transcript.messages.findLast(saidByUser),
    agent,
    cwd,
    model,
    level: thinkingLevelFor(model, sessions.find(sessionKey)?.thinkingLevel),
    system: helping ? `${system}\n\n${HELPER_PROMPT}` : system,
    tools: await toolsOf(services, config, sessionKey, agent, { helping, unwatched }),
  };
}

async function toolsOf(
  services: Services,
  config: OpenClawConfig,
  sessionKey: string,
  agent: AgentSettings,
  { helping, unwatched }: SceneOptions,
) {
  const { sessions, toolbox, scheduler, stateDir } = services;
  const { id: agentId, workspace } = agent;
  const goal = sessions.find(sessionKey)?.goal;
  // The objective the model was last told. It lives as long as this set of tools and is compared
  // with the stored goal when the model settles it.
  let known = goal?.objective;
  // Suppose the user changes the objective from A to B during the run. The first call throws and
  // names B, so the model does not close a goal it never saw; `known` is now B, and a second call
  // goes through.
  const settle = (outcome: 'complete' | 'blocked', note: string) => {
    const present = sessions.find(sessionKey)?.goal;
    // The user may have changed the goal in the meantime.
    if (present && present.objective !== known) {
      known = present.objective;
      throw new Error(`the goal is now: ${known}`);
    }
    // If the goal was removed meanwhile, changeGoal throws `no goal is set` and the session stays
    // unchanged.
    sessions.change(sessionKey, { goal: changeGoal(present, outcome, note, Date.now()) });
  };
  // A goal that is paused, blocked or complete is not handed to the tools. A helping run gets no
  // helping agents, so it is not offered further helpers.
  return (await toolbox()).toolsFor({
    sessionKey,
    agentId,
    config,
    // A function rather than a value, so a setting changed during the run is seen the next time it
    // is asked for.
    execSecurity: () => sessions.find(sessionKey)?.execSecurity,
    goal: goal?.status === 'active' ? { objective: goal.objective, settle } : undefined,
    memory: { agentId, workspace, stateDir },
    unwatched,
    scheduler: await scheduler(),
    helpingAgents: helping ? undefined : await helpingAgents(config, agentId, stateDir),
  });
}

/** Uses the session's model, else the agent's, else the default. */
function modelOf(
  { sessions }: Pick<Services, 'sessions'>,
  config: OpenClawConfig,
  sessionKey: string,
  agent: Pick<AgentSettings, 'model'>,
): Model {
  const entry = sessions.find(sessionKey);
  // Override `m` with provider `p` becomes `p/m`. The provider counts only together with a model
  // override; otherwise the agent's own setting is used as it stands.
  const chosen = entry?.modelOverride ? `${entry.providerOverride}/${entry.modelOverride}` : agent.model;
  if (!chosen) throw new Error(RunObstacle.NoModel);
  return findModel(config, chosen);
}
