import path from 'node:path';
import { type Protector, SecureCredentialStore, type SqliteStore } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import type { Shell } from '@shell/types';
import { AgentManager } from './agents/agentManager';
import { CoworkStore } from './store/coworkStore';

export interface CoworkAccess {
  /** The one cowork store of the process, opened at the first call. */
  getCoworkStore(): CoworkStore;
  getAgentManager(): AgentManager;
  /** Where sessions of an agent work unless they say otherwise; the main agent's place without an id. */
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

/** Nothing here is worth the conversations: they can be read on a full disk, too, and beside damaged memories. */
function tidyUp(store: CoworkStore): void {
  try {
    store.settleInterruptedSessions();
    const count = store.autoDeleteNonPersonalMemories();
    if (count > 0) console.log(`[cowork-memory] Auto-deleted ${count} non-personal/procedural memories`);
  } catch (error) {
    console.warn('[CoworkStore] Not everything could be tidied up at the start:', error);
  }
}
