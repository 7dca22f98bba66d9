import fs from 'node:fs';
import path from 'node:path';
import { memoryIndexFile } from '@shared/runtime/files';
import { getAgentWorkspacePath } from './paths';

/** Renames a deleted agent's workspace, so that a new agent with the same id doesn't get the old memory. */
export function retireAgentWorkspace(stateDir: string, agentId: string): void {
  const workspace = getAgentWorkspacePath(stateDir, agentId);
  try {
    if (fs.existsSync(workspace)) fs.renameSync(workspace, `${workspace}.deleted-${Date.now()}`);
    fs.rmSync(path.join(stateDir, memoryIndexFile(agentId)), { force: true });
  } catch (error) {
    console.warn(`[OpenClaw] the files of the deleted agent ${agentId} could not be put aside:`, error);
  }
}
