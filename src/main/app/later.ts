import type { MainBridge } from '../bridge';
import type { AgentHandlerDeps } from '../cowork';
import type { StoreRequestDeps } from './settings/storeRequests';

/** What is answered in the place of services that this program does not have yet. */

export const noNotifications: StoreRequestDeps['notifications'] = {
  clearAllCompletions() {},
  closeWaitingNotifications() {},
};

export const agentsWithoutTurns: Pick<
  AgentHandlerDeps,
  | 'getCoworkEngineRouter'
  | 'getIMGatewayManager'
  | 'refreshImSessionWorkingDirectoriesForAgent'
  | 'cleanupLegacyAgentsMdIdentityBlockInWorkspace'
> = {
  getCoworkEngineRouter: () => ({ stopSession() {}, onSessionDeleted() {} }),
  getIMGatewayManager: () => null,
  refreshImSessionWorkingDirectoriesForAgent() {},
  cleanupLegacyAgentsMdIdentityBlockInWorkspace: () => ({ status: 'skipped', reason: 'no-legacy-block' }),
};

export function ignoreDeepLink(_link: string) {}

export function registerNeutralAnswers({ registerHandler }: MainBridge) {
  registerHandler('enterprise:getConfig', () => null);
  registerHandler('skin:getActive', () => null);
  registerHandler('skin:list', () => []);
  registerHandler('appUpdate:getState', () => ({ status: 'idle' }));
}
