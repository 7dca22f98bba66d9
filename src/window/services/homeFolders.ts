import { type RootState, store } from '@window/state/store';
import { pageStorage } from './pageStorage';

const STORAGE_KEY = 'crubel-home-folders';
const FOLDERS_KEPT = 8;

/**
 * Folder for new tasks. It is stored in the window, because changing an agent's own folder would reconfigure the
 * runtime.
 */
export interface HomeFolders {
  byAgent: Record<string, string>;
  /** The latest first. */
  recent: string[];
}

export function withChosenFolder({ byAgent, recent }: HomeFolders, agentId: string, path: string): HomeFolders {
  return {
    byAgent: { ...byAgent, [agentId]: path },
    recent: [path, ...recent.filter(other => other !== path)].slice(0, FOLDERS_KEPT),
  };
}

/** Unreadable values are treated as missing. */
export function parseHomeFolders(text: string | null): HomeFolders {
  try {
    const { byAgent, recent } = JSON.parse(text ?? '{}');
    const isPath = (value: unknown) => typeof value === 'string' && value !== '';
    return {
      byAgent: Object.fromEntries(Object.entries<string>(byAgent ?? {}).filter(([, path]) => isPath(path))),
      recent: Array.isArray(recent) ? recent.filter(isPath) : [],
    };
  } catch {
    return { byAgent: {}, recent: [] };
  }
}

export const readHomeFolders = () => parseHomeFolders(pageStorage.read(STORAGE_KEY));

export const writeHomeFolders = (folders: HomeFolders) => pageStorage.write(STORAGE_KEY, JSON.stringify(folders));

/** For an agent whose own folder was changed, or that is gone: its name may be given again. */
export function forgetHomeFolder(agentId: string): void {
  const { byAgent, recent } = readHomeFolders();
  const { [agentId]: _forgotten, ...others } = byAgent;
  writeHomeFolders({ byAgent: others, recent });
}

/** The folder for the current agent's next task. */
export function resolveHomeFolder({ agent, cowork }: RootState = store.getState()): string {
  const { byAgent } = readHomeFolders();
  const current = agent.agents.find(({ id }) => id === agent.currentAgentId);
  return byAgent[agent.currentAgentId] || current?.workingDirectory || cowork.config.workingDirectory || '';
}
