import fs from 'node:fs';
import path from 'node:path';
import { memoryIndexFile } from '@shared/runtime/files';
import { getAgentWorkspacePath } from './paths';

/** Puts a deleted agent's files aside: a new one may get its id, and must not begin with the memory of the old one. */
export function retireAgentWorkspace(stateDir: string, agentId: string): void {
  const workspace = getAgentWorkspacePath(stateDir, agentId);
  try {
    if (fs.existsSync(workspace)) fs.renameSync(workspace, `${workspace}.deleted-${Date.now()}`);
    fs.rmSync(path.join(stateDir, memoryIndexFile(agentId)), { force: true });
  } catch (error) {
    console.warn(`[OpenClaw] the files of the deleted agent ${agentId} could not be put aside:`, error);
  }
}
