/*
 * Brings the instruction files in the agents' workspaces in line with the stored agents. A sync
 * handles the main agent first and then the other enabled ones, and a failure in one workspace is
 * logged without stopping the rest. Only a failure with the main agent's AGENTS.md reaches the
 * caller, as a text. Deleted texts need a separate step that compares the agent before and after
 * the change, because a sync sees only the present state.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { AgentId } from '@shared/agents/constants';
import type { CoworkAgent } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { readFileBeforeWrite } from '../files';
import { type AgentsMdSources, syncAgentsMd } from './agentsMd';
import { repairHeartbeatFile } from './heartbeat';
import { getAgentWorkspacePath, getMainAgentWorkspacePath, resolveMemoryFilePath } from './paths';

/** Updates the instructions of all agents. Returns the error of the main agent, if any. */
export function syncWorkspaces(
  stateDir: string,
  agents: CoworkAgent[],
  mainSystemPrompt: string,
  sources: AgentsMdSources,
): string | undefined {
  const mainWorkspace = getMainAgentWorkspacePath(stateDir);
  const warning = syncMainAgentsMd(mainWorkspace, mainSystemPrompt, sources);
  // Has its own `try`, so that a failure with HEARTBEAT.md neither replaces `warning` nor keeps
  // the other agents from their update.
  try {
    if (repairHeartbeatFile(mainWorkspace)) {
      console.info('[OpenClawConfigSync] Repaired legacy HEARTBEAT.md in main workspace');
    }
  } catch (error) {
    console.warn('[OpenClawConfigSync] Failed to repair HEARTBEAT.md in main workspace:', errorText(error));
  }
  for (const agent of agents) {
    if (!agent.enabled || agent.id === AgentId.Main) continue;
    try {
      syncAgentWorkspace(getAgentWorkspacePath(stateDir, agent.id), agent, sources);
    } catch (error) {
      console.warn('[OpenClawConfigSync] Failed to sync workspace for agent', agent.id, errorText(error));
    }
  }
  return warning;
}

function syncMainAgentsMd(workspace: string, systemPrompt: string, sources: AgentsMdSources): string | undefined {
  try {
    fs.mkdirSync(workspace, { recursive: true });
    syncAgentsMd(workspace, systemPrompt, sources);
    return undefined;
  } catch (error) {
    console.error('[OpenClawConfigSync] Failed to sync AGENTS.md:', errorText(error));
    return errorText(error);
  }
}

function syncAgentWorkspace(workspace: string, agent: CoworkAgent, sources: AgentsMdSources) {
  // Also creates the workspace itself. This has to come before the heartbeat repair, which creates
  // a missing HEARTBEAT.md only if the directory exists.
  fs.mkdirSync(path.join(workspace, 'memory'), { recursive: true });
  if (repairHeartbeatFile(workspace)) {
    console.info('[OpenClawConfigSync] Repaired legacy HEARTBEAT.md for agent', agent.id);
  }
  syncFileIfChanged(path.join(workspace, 'SOUL.md'), agent.systemPrompt);
  syncFileIfChanged(path.join(workspace, 'IDENTITY.md'), agent.identity);
  syncAgentsMd(workspace, agent.systemPrompt, sources);
  // The empty text just makes sure that the memory file exists.
  syncFileIfChanged(resolveMemoryFilePath(workspace), '');
}

/**
 * Empties the files of texts that the user has deleted from the agent. The sync cannot know them from texts that the
 * agent has written itself, which stay.
 */
export function emptyDeletedTexts(workspace: string, before: CoworkAgent, after: CoworkAgent): void {
  for (const [name, field] of [
    ['SOUL.md', 'systemPrompt'],
    ['IDENTITY.md', 'identity'],
  ] as const) {
    // Set only if the text was there before and is gone now. With "Be brief." before and nothing
    // after, a file with just that line is emptied, but one to which the agent has added a word
    // stays.
    const deleted = after[field].trim() ? '' : before[field].trim();
    const file = path.join(workspace, name);
    if (deleted && readFileBeforeWrite(file).trim() === deleted) atomicWriteFile(file, '');
  }
}

/** An empty text creates a missing file but never clears one, because the agent may have written to it. */
function syncFileIfChanged(file: string, text: string) {
  // Both the comparison and the file use the trimmed text with one line break, so extra white
  // space in the stored text causes no write.
  const content = text.trim() && `${text.trim()}\n`;
  if (!content) {
    if (!fs.existsSync(file)) fs.writeFileSync(file, '');
    return;
  }
  if (readFileBeforeWrite(file) !== content) atomicWriteFile(file, content);
}
