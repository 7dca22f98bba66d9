/*
 * Answers the window's requests about agents and carries changes on to the parts that depend on
 * them. Reads go to the manager and back; creating, adding, updating and deleting go through the
 * manager first and then, where the runtime is concerned, start a configuration sync that nobody
 * waits for. Deletion has the strictest order: sessions are stopped, the agent is deleted, and
 * then what is kept about it elsewhere is dropped. The identity cleanup differs, since it waits
 * for the sync and goes no further if that fails.
 */
import type { MainBridge } from '@main/bridge';
import type { Notifications } from '@main/desktop/types';
import type { Im } from '@main/im/types';
import {
  AgentId,
  type AgentLegacyIdentityCleanupResult,
  AgentLegacyIdentityCleanupStatus,
} from '@shared/agents/constants';
import { agents } from '@shared/cowork/bridge';
import type { CoworkAgent } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { forgetSession } from '../requests/forgetSession';
import type { CoworkStore } from '../store/coworkStore';
import type { AgentManager } from './agentManager';

/** What the requests need besides the agents. */
export interface AgentHandlerDeps extends Im {
  getAgentManager(): AgentManager;
  getCoworkStore(): CoworkStore;
  getCoworkEngineRouter(): {
    stopSession(sessionId: string): unknown;
    onSessionDeleted(sessionId: string): unknown;
  };
  notifications: Pick<Notifications, 'handleSessionDeleted'>;
  screenshots: { deleteDraft(sessionId: string): Promise<void> };
  /** Returns the default model, or an empty text. */
  resolveDefaultAgentModelRef(): string;
  syncOpenClawConfig(options: {
    reason: string;
    restartGatewayIfRunning?: boolean;
  }): Promise<{ success: boolean; error?: string }>;
  resolveAgentWorkspacePath(agentId: string): string;
  /** Empties the agent's files whose text the user has deleted. */
  emptyDeletedTexts(workspace: string, before: CoworkAgent, after: CoworkAgent): void;
  /** Called when an agent is deleted. */
  retireAgentWorkspace(agentId: string): void;
  cleanupLegacyAgentsMdIdentityBlockInWorkspace(
    workspace: string,
  ): AgentLegacyIdentityCleanupResult | Promise<AgentLegacyIdentityCleanupResult>;
}

/** Handles the window's requests about agents. Each change is also applied to the runtime, the sessions and IM. */
export function registerAgentHandlers({ answer, handle }: MainBridge, deps: AgentHandlerDeps): void {
  // Asked for at each request, so no manager is needed while the handlers are being registered.
  const manager = () => deps.getAgentManager();

  /** Applies the change in the background, because it is valid even if this fails. */
  function applyConfig(reason: string, restartGatewayIfRunning = false, change = reason): void {
    // `change` serves the log alone: both reasons for an update appear there as `agent update`.
    const log = (error: unknown) => console.error(`[OpenClaw] config sync after ${change} failed:`, error);
    // The call can throw before there is a promise, and the promise can reject later. Both end in
    // the log, so the window still gets the answer for its change.
    try {
      deps.syncOpenClawConfig({ reason, restartGatewayIfRunning }).catch(log);
    } catch (error) {
      log(error);
    }
  }

  handle(agents.list, 'Failed to list agents', () => ({ agents: manager().listAgents() }));
  handle(agents.get, 'Failed to get agent', id => ({ agent: manager().getAgent(id) }));
  handle(agents.presets, 'Failed to get presets', () => ({ presets: manager().getPresetAgents() }));
  handle(agents.presetTemplates, 'Failed to get preset templates', () => ({
    presets: manager().getAllPresetAgents(),
  }));
  handle(agents.reorder, 'Failed to reorder agents', ids => ({
    agents: manager().reorderAgents(ids),
  }));

  handle(agents.create, 'Failed to create agent', request => {
    const agent = manager().createAgent(request, deps.resolveDefaultAgentModelRef());
    applyConfig('agent-created');
    return { agent };
  });

  handle(agents.addPreset, 'Failed to add preset agent', presetId => {
    const agent = manager().addPresetAgent(presetId, deps.resolveDefaultAgentModelRef());
    applyConfig('agent-preset-added');
    return { agent };
  });

  handle(agents.update, 'Failed to update agent', (id, updates) => {
    // Read before the update, because the old texts and the old directory are compared with the
    // new ones below.
    const before = manager().getAgent(id);
    const agent = manager().updateAgent(id, updates);
    // The window writes the files of the default agent itself.
    if (before && agent && id !== AgentId.Main) {
      deps.emptyDeletedTexts(deps.resolveAgentWorkspacePath(id), before, agent);
    }
    // Compared after trimming, so sending `' /a '` for `/a` is no move. For an unknown agent both
    // sides are `undefined`, which is no move either.
    const moved =
      updates.workingDirectory !== undefined && before?.workingDirectory.trim() !== agent?.workingDirectory.trim();
    if (moved) deps.refreshImSessionWorkingDirectoriesForAgent(id);

    // `{ pinned: true, sortOrder: 3 }` gives `false`, as does an empty update; one further field,
    // such as `name`, gives `true`.
    const concernsRuntime = Object.keys(updates).some(field => field !== 'pinned' && field !== 'sortOrder');
    if (concernsRuntime) {
      // A move names its own reason and also asks for a restart of the gateway if it is running.
      applyConfig(moved ? 'agent-working-directory-updated' : 'agent-updated', moved, 'agent update');
    }
    return { agent };
  });

  handle(agents.delete, 'Failed to delete agent', async id => {
    // The main agent and unknown ids count as not existing here, so no session is stopped for a
    // deletion that will not happen.
    const exists = id !== AgentId.Main && manager().getAgent(id) !== null;
    // Collected before the deletion, because the ids are needed afterwards for forgetting the
    // sessions and for the answer.
    const sessionIds = exists ? deps.getCoworkStore().listSessionIdsByAgent(id) : [];
    // Stopped one after another, each awaited. If one fails, the handler ends here with the agent
    // still stored; sessions stopped before it are not started again.
    for (const sessionId of sessionIds) await deps.getCoworkEngineRouter().stopSession(sessionId);

    const deleted = manager().deleteAgent(id);
    removeAgentBindings(deps, id);
    if (deleted) {
      // `forgetSession` is given the router itself, where `deps` has only a getter, so it is added
      // to a copy.
      for (const sessionId of sessionIds) forgetSession({ ...deps, router: deps.getCoworkEngineRouter() }, sessionId);
      deps.retireAgentWorkspace(id);
    }
    applyConfig('agent-deleted');
    // Empty when nothing was deleted, so the window is not told of sessions that still exist.
    return { deleted, deletedSessionIds: deleted ? sessionIds : [] };
  });

  // Builds its whole reply itself, because a failure must carry a `result` as well as the `error`
  // text.
  answer(agents.cleanupLegacyIdentityBlock, async id => {
    try {
      return { success: true, result: await cleanupLegacyIdentityBlockForAgent(id, deps) };
    } catch (error) {
      const result = failedCleanup(error);
      logCleanup(id, result);
      return { success: false, result, error: result.error };
    }
  });
}

/** Removes an outdated description of the agent from its `AGENTS.md`, after the runtime's files have been updated. */
async function cleanupLegacyIdentityBlockForAgent(
  agentId: string,
  deps: AgentHandlerDeps,
): Promise<AgentLegacyIdentityCleanupResult> {
  // The main agent passes without a lookup; any other id must belong to a stored agent.
  if (agentId !== AgentId.Main && !deps.getAgentManager().getAgent(agentId)) {
    return failedCleanup(`Agent ${agentId} not found`);
  }
  // Awaited, unlike in `applyConfig`, because the cleanup must not run when the files could not be
  // brought up to date.
  const applied = await deps.syncOpenClawConfig({ reason: 'agent-identity-cleanup-prereq' });
  if (!applied.success) return failedCleanup(applied.error || 'OpenClaw config sync failed before cleanup.');

  const result = await deps.cleanupLegacyAgentsMdIdentityBlockInWorkspace(deps.resolveAgentWorkspacePath(agentId));
  logCleanup(agentId, result);
  return result;
}

/**
 * Takes a caught exception or a ready message, and gives both the same shape, so callers can read
 * `error` as text.
 */
function failedCleanup(error: unknown) {
  return {
    status: AgentLegacyIdentityCleanupStatus.Failed,
    error: errorText(error),
  };
}

function logCleanup(agentId: string, result: AgentLegacyIdentityCleanupResult): void {
  // A skipped cleanup changes nothing and is not logged.
  if (result.status === 'cleaned') {
    console.log(`[OpenClaw] Cleaned legacy AGENTS.md identity block for agent ${agentId}; backup=${result.backupPath}`);
  } else if (result.status === 'failed') {
    console.warn(`[OpenClaw] Failed to clean legacy AGENTS.md identity block for agent ${agentId}: ${result.error}`);
  }
}

function removeAgentBindings(deps: AgentHandlerDeps, agentId: string): void {
  try {
    const store = deps.getIMGatewayManager()?.getIMStore();
    const bindings = Object.entries(store?.getIMSettings().platformAgentBindings ?? {});
    const kept = bindings.filter(([, boundAgentId]) => boundAgentId !== agentId);
    // Written only if something was removed. For `scout`, `{ telegram: 'scout', qq: 'main' }`
    // shrinks from two entries to `{ qq: 'main' }`; without an IM manager both lists are empty and
    // nothing is written.
    if (kept.length < bindings.length) store?.setIMSettings({ platformAgentBindings: Object.fromEntries(kept) });
  } catch {
    // Without IM there is nothing to unbind.
  }
}
