import type { MainBridge } from '../bridge';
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

export function ignoreDeepLink(_link: string) {}

export function registerNeutralAnswers({ registerHandler }: MainBridge) {
  registerHandler('enterprise:getConfig', () => null);
  registerHandler('skin:getActive', () => null);
  registerHandler('skin:list', () => []);
  registerHandler('appUpdate:getState', () => ({ status: 'idle' }));
}
