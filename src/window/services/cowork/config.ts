/*
 * Moves the cowork settings between the main process and the window's store. Loading lays the
 * stored settings over the defaults and adds the session policy, which comes from a request of its
 * own. Saving sends the change first and puts it in the store only once the answer reports
 * success; a rejected save counts as a failure answer.
 */
import type { CoworkConfig } from '@shared/cowork/records';
import type { OpenClawSessionPolicy } from '@shared/openclawEngine/bridge';
import { store } from '@window/state/store';
import { answerOf, coworkBridge } from './bridge';
import { coworkActions, coworkState } from './sessionState';

const DEFAULT_SESSION_POLICY: OpenClawSessionPolicy = { keepAlive: '30d' };

/** Settings of earlier versions lack these. */
const CONFIG_DEFAULTS: Partial<CoworkConfig> = {
  codingOptimizationEnabled: true,
  dreamingEnabled: false,
  dreamingFrequency: '0 3 * * *',
  dreamingModel: '',
  dreamingTimezone: '',
};

export async function loadConfig(): Promise<void> {
  const { sessionPolicy } = window.desktopBridge.openclaw;
  const [answer, policy] = await Promise.all([coworkBridge().getConfig?.(), sessionPolicy?.get()]);
  // A failed answer leaves the settings already in the store as they are.
  if (!answer?.success || !answer.config) return;
  // A stored null would otherwise overwrite its default in the spread below. False and empty text
  // pass the filter, so a setting that was switched off stays off.
  const stored = Object.entries(answer.config).filter(([, value]) => value !== undefined && value !== null);
  store.dispatch(
    coworkActions.setConfig({
      ...CONFIG_DEFAULTS,
      ...Object.fromEntries(stored),
      openClawSessionPolicy: (policy?.success && policy.config) || DEFAULT_SESSION_POLICY,
    }),
  );
}

/** Returns whether the changes were stored. */
export async function updateConfig(changes: Partial<CoworkConfig>): Promise<boolean> {
  const { config } = coworkState();
  // Naming the engine already in use is no change, so waiting permissions and the streaming mark
  // then survive the update.
  const changesEngine = changes.agentEngine !== undefined && changes.agentEngine !== config.agentEngine;
  // Where the bridge lacks this method the answer is undefined, which takes the failure branch
  // too.
  const answer = await answerOf(coworkBridge().setConfig?.(changes));
  if (!answer?.success) {
    console.error('Failed to update config:', answer?.error);
    // The settings are stored before the runtime takes them, so what the window holds may be the old ones.
    if (answer?.code === 'ENGINE_NOT_READY') await loadConfig();
    return false;
  }
  store.dispatch(coworkActions.updateConfig(changes));
  if (changesEngine) {
    store.dispatch(coworkActions.clearPendingPermissions());
    store.dispatch(coworkActions.setStreaming(false));
  }
  return true;
}

/** How long the runtime keeps an idle conversation. */
export async function updateSessionPolicy(policy: OpenClawSessionPolicy): Promise<boolean> {
  const answer = await answerOf(window.desktopBridge.openclaw.sessionPolicy?.set?.(policy));
  if (!answer?.success) {
    console.error('Failed to update OpenClaw session policy:', answer?.error);
    return false;
  }
  // The policy in the answer wins over the requested one, which serves only when the answer
  // carries none.
  store.dispatch(coworkActions.updateConfig({ openClawSessionPolicy: answer.config ?? policy }));
  return true;
}
