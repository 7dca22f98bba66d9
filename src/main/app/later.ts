import { enterprise } from '@shared/app/bridge';
import { cowork } from '@shared/cowork/bridge';
import { skin } from '@shared/skins/bridge';
import { appUpdate } from '@shared/updates/bridge';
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

export function registerNeutralAnswers({ answer }: MainBridge) {
  answer(enterprise.getConfig, () => null);
  answer(skin.getActive, () => null);
  answer(skin.list, () => []);
  answer(cowork.listSubagentSessions, () => ({ success: true, runs: [] }));
  answer(cowork.listSubagentSessionsByAgent, () => ({ success: true, runs: [] }));
  answer(cowork.notifyOpenSessionFromNotificationReady, () => {});
  answer(appUpdate.getState, () => ({ status: 'idle' }));
}
