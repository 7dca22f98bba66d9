/*
 * Derives the places of agent workspaces and their files by joining names, without touching the
 * disk. The workspaces lie side by side in the state directory, the main one as `workspace-main`.
 */
import path from 'node:path';

/** The instruction files that the user can edit. */
export const BOOTSTRAP_FILE_NAMES = ['IDENTITY.md', 'USER.md', 'SOUL.md', 'TOOLS.md', 'BOOTSTRAP.md'] as const;

export const getAgentWorkspacePath = (stateDir: string, agentId: string) => path.join(stateDir, `workspace-${agentId}`);
export const getMainAgentWorkspacePath = (stateDir: string) => getAgentWorkspacePath(stateDir, 'main');
export const resolveMemoryFilePath = (workspace: string) => path.join(workspace, 'MEMORY.md');

export function resolveBootstrapFilePath(workspace: string, name: string): string {
  // Refuses a name such as `../x.md`, which the join would otherwise lead out of the workspace.
  if (!(BOOTSTRAP_FILE_NAMES as readonly string[]).includes(name)) {
    throw new Error(`"${name}" is no bootstrap file: choose one of ${BOOTSTRAP_FILE_NAMES.join(', ')}.`);
  }
  return path.join(workspace, name);
}
