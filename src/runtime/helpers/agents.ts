import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { OpenClawConfig } from '@shared/runtime';
import { agentSettings } from '../config/agent';
import type { HelpingAgent } from './tools';

const IDENTITY_CHARS = 200;

/** Returns the agents that can help this one, including itself. Empty if there is no choice. */
export async function helpingAgents(config: OpenClawConfig, ownId: string, stateDir: string): Promise<HelpingAgent[]> {
  const listed = config.agents?.list ?? [];
  const allowed = listed.find(({ id }) => id === ownId)?.subagents?.allowAgents ?? [];
  // Agents that the user has disabled are not listed.
  const ids = allowed.filter(id => id === ownId || listed.some(agent => agent.id === id));
  if (ids.every(id => id === ownId)) return [];
  return Promise.all(
    ids.map(async id => {
      const { name, workspace } = agentSettings(config, id, stateDir);
      if (id === ownId) return { id, about: 'another like you' };
      const identity = await readFile(join(workspace, 'IDENTITY.md'), 'utf8').catch(() => '');
      return { id, about: [name, beginning(identity)].filter(Boolean).join('. ') };
    }),
  );
}

function beginning(identity: string): string {
  const text = identity.replace(/\s+/g, ' ').trim();
  return text.length > IDENTITY_CHARS ? `${text.slice(0, IDENTITY_CHARS)}…` : text;
}
