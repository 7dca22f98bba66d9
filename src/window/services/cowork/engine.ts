/*
 * Keeps the last known engine status for the window and passes it to the registered listeners.
 * Progress events and the answers to status, install, restart and repair requests meet in
 * notifyOpenClawStatus, which stores the status before it calls the listeners. Requests get there
 * through relay, which accepts an answer without a status. The state belongs to the module, so its
 * callers share one status and one progress subscription.
 */
import type { OpenClawEngineStatus, OpenClawGatewayRepairResult } from '@shared/openclawEngine/records';
import { t } from '../i18n';
import { coworkBridge, engineBridge } from './bridge';

let latestStatus: OpenClawEngineStatus | null = null;
const listeners = new Set<(status: OpenClawEngineStatus) => void>();
let stopProgress: (() => void) | undefined;

/** All answers and events with an engine status go through here, so that all screens agree. */
export function notifyOpenClawStatus(status: OpenClawEngineStatus): void {
  latestStatus = status;
  // The loop runs over a copy, so a listener may add or remove listeners meanwhile; that takes
  // effect with the next status.
  for (const listener of [...listeners]) listener(status);
}

/** Returns a function that removes the listener. */
export function onOpenClawEngineStatus(listener: (status: OpenClawEngineStatus) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const getOpenClawEngineStatusSnapshot = () => latestStatus;

/** Later calls do nothing. */
export function setupOpenClawEngineListeners(): void {
  stopProgress ??= engineBridge().onProgress?.(notifyOpenClawStatus);
}

export function cleanupEngineListeners(): void {
  stopProgress?.();
  stopProgress = undefined;
}

export async function loadOpenClawEngineStatus(): Promise<OpenClawEngineStatus | null> {
  // Subscribing comes before the request, so that progress reported while the answer is under way
  // is not missed.
  setupOpenClawEngineListeners();
  const { getStatus } = engineBridge();
  if (!getStatus) return null;
  const answer = await getStatus();
  // An unsuccessful answer yields the last known status and leaves the listeners uncalled.
  return answer?.success ? relay(answer.status) : latestStatus;
}

export const installOpenClawEngine = () => changeEngine('install');
export const retryOpenClawInstall = () => changeEngine('retryInstall');
export const restartOpenClawGateway = () => changeEngine('restartGateway');

async function changeEngine(
  operation: 'install' | 'retryInstall' | 'restartGateway',
): Promise<OpenClawEngineStatus | null> {
  const request = engineBridge()[operation];
  // If the bridge lacks the operation, the result is null even when an earlier status is known.
  return request ? relay((await request())?.status) : null;
}

export async function repairOpenClawGatewayState(): Promise<
  OpenClawGatewayRepairResult | { success: false; error: string }
> {
  const { repairGatewayState } = engineBridge();
  if (!repairGatewayState) return { success: false, error: t('openClawRepairApiUnavailable') };
  const result = await repairGatewayState();
  // Relayed whether or not the repair succeeded, so listeners also learn the state after a failed
  // one.
  relay(result?.status);
  return result ?? { success: false, error: t('openClawRepairFailed') };
}

/** Whether some model is set up that a turn could use. */
export async function checkApiConfig(): Promise<{ hasConfig: boolean; error?: string }> {
  const answer = await coworkBridge().checkApiConfig?.();
  return { hasConfig: answer?.hasConfig ?? false, error: answer?.error };
}

function relay(status?: OpenClawEngineStatus): OpenClawEngineStatus | null {
  if (status) notifyOpenClawStatus(status);
  return latestStatus;
}
