import path from 'node:path';
import type { MainBridge } from '../bridge';
import type { AgentHandlerDeps } from '../cowork';
import type { StoreRequestDeps } from './settings/storeRequests';
import type { EngineSettings } from './settings/types';

/** What is answered in the place of services that this program does not have yet. */

export const noEngine: EngineSettings = {
  phase: () => 'not_installed',
  sync: async () => ({ success: true }),
  restartGateway() {},
  classifyAppConfigChange: () => ({ impact: 'none', reasons: [] }),
  removeImpactDecisionReasons: decision => decision,
};

export const noNotifications: StoreRequestDeps['notifications'] = {
  clearAllCompletions() {},
  closeWaitingNotifications() {},
};

export function agentsWithoutEngine(userData: string): Omit<AgentHandlerDeps, 'getAgentManager' | 'getCoworkStore'> {
  return {
    getCoworkEngineRouter: () => ({ stopSession() {}, onSessionDeleted() {} }),
    getIMGatewayManager: () => null,
    refreshImSessionWorkingDirectoriesForAgent() {},
    resolveDefaultAgentModelRef: () => '',
    syncOpenClawConfig: async () => ({ success: true }),
    resolveAgentWorkspacePath: id => path.join(userData, 'openclaw', 'state', `workspace-${id}`),
    cleanupLegacyAgentsMdIdentityBlockInWorkspace: () => ({ status: 'skipped', reason: 'no-legacy-block' }),
  };
}

export function ignoreDeepLink(_link: string) {}

export function registerNeutralAnswers({ registerHandler }: MainBridge) {
  registerHandler('enterprise:getConfig', () => null);
  registerHandler('skin:getActive', () => null);
  registerHandler('skin:list', () => []);
  registerHandler('appUpdate:getState', () => ({ status: 'idle' }));
}
