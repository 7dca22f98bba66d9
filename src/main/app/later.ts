import { CoworkIpcChannel } from '@shared/cowork/channels';
import type { ApiRequestDeps } from '../accounts';
import type { MainBridge } from '../bridge';
import type { AgentHandlerDeps, CoworkHandlerDeps } from '../cowork';
import type { StoreRequestDeps } from './settings/storeRequests';

/** What is answered in the place of services that this program does not have yet. */

export const noNotifications: StoreRequestDeps['notifications'] = {
  clearAllCompletions() {},
  closeWaitingNotifications() {},
};

export const agentsWithoutNeighbours: Pick<
  AgentHandlerDeps,
  'getIMGatewayManager' | 'refreshImSessionWorkingDirectoriesForAgent' | 'cleanupLegacyAgentsMdIdentityBlockInWorkspace'
> = {
  getIMGatewayManager: () => null,
  refreshImSessionWorkingDirectoriesForAgent() {},
  cleanupLegacyAgentsMdIdentityBlockInWorkspace: () => ({ status: 'skipped', reason: 'no-legacy-block' }),
};

export const sessionsWithoutNeighbours: Pick<
  CoworkHandlerDeps,
  'getIMGatewayManager' | 'buildScheduledTaskEnginePrompt'
> = {
  getIMGatewayManager: () => null,
  buildScheduledTaskEnginePrompt: () => '',
};

export const withoutSignIn: Pick<ApiRequestDeps, 'injectProviderCredential' | 'refreshCopilotToken'> = {
  injectProviderCredential({ headers, credentialRef }) {
    if (credentialRef) throw new Error('Coding Plan credential is unavailable.');
    return headers;
  },
  async refreshCopilotToken() {
    throw new Error('Nobody is signed in to GitHub Copilot.');
  },
};

export function ignoreDeepLink(_link: string) {}

export function registerNeutralAnswers({ registerHandler }: MainBridge) {
  registerHandler('enterprise:getConfig', () => null);
  registerHandler('skin:getActive', () => null);
  registerHandler('skin:list', () => []);
  registerHandler(CoworkIpcChannel.SubagentList, () => ({ success: true, runs: [] }));
  registerHandler(CoworkIpcChannel.SubagentListByAgent, () => ({ success: true, runs: [] }));
  registerHandler(CoworkIpcChannel.OpenSessionFromNotificationReady, () => undefined);
  registerHandler('appUpdate:getState', () => ({ status: 'idle' }));
}
