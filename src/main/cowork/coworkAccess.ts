import path from 'node:path';
import { type Protector, SecureCredentialStore, type SqliteStore } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import type { Shell } from '@shell/types';
import { AgentManager } from './agents/agentManager';
import { CoworkStore } from './store/coworkStore';

export interface CoworkAccess {
  /** The cowork store. Opened by the first call. */
  getCoworkStore(): CoworkStore;
  getAgentManager(): AgentManager;
  /** Returns the working directory of an agent's sessions, or without an id that of the main agent. */
  resolveAgentDefaultWorkingDirectory(agentId?: string): string;
}

export function createCoworkAccess(
  store: SqliteStore,
  protector: Protector,
  paths: Pick<Shell['app']['paths'], 'app' | 'home'>,
): CoworkAccess {
  let coworkStore: CoworkStore | undefined;
  let agentManager: AgentManager | undefined;

  function openCoworkStore(): CoworkStore {
    const opened = new CoworkStore(store.getDatabase(), {
      credentials: new SecureCredentialStore(store, protector),
      protector,
      systemPromptFile: path.join(paths.app, 'resources', 'SYSTEM_PROMPT.md'),
      homeDirectory: paths.home,
    });
    tidyUp(opened);
    return opened;
  }

  function getCoworkStore(): CoworkStore {
    coworkStore ??= openCoworkStore();
    return coworkStore;
  }

  function getAgentManager(): AgentManager {
    agentManager ??= new AgentManager(getCoworkStore());
    return agentManager;
  }

  return {
    getCoworkStore,
    getAgentManager,
    resolveAgentDefaultWorkingDirectory(agentId) {
      const agent = getAgentManager().getAgent(agentId?.trim() || AgentId.Main);
      return agent?.workingDirectory.trim() || getCoworkStore().getConfig().workingDirectory.trim();
    },
  };
}

/** Errors are only logged, because a full disk or damaged memories must not lock the user out of the conversations. */
function tidyUp(store: CoworkStore): void {
  try {
    store.settleInterruptedSessions();
    const count = store.autoDeleteNonPersonalMemories();
    if (count > 0) console.log(`[cowork-memory] Auto-deleted ${count} non-personal/procedural memories`);
  } catch (error) {
    console.warn('[CoworkStore] Not everything could be tidied up at the start:', error);
  }
}
