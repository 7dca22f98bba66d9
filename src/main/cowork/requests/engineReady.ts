import { ENGINE_NOT_READY_CODE, OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { t } from '../texts';
import type { CoworkHandlerDeps } from './deps';

export interface EngineNotReady {
  success: false;
  code: string;
  error: string;
  engineStatus: OpenClawEngineStatus;
}

export function getEngineNotReadyResponse(engineStatus: OpenClawEngineStatus): EngineNotReady {
  return { success: false, code: ENGINE_NOT_READY_CODE, error: describe(engineStatus), engineStatus };
}

/** Starts the gateway if necessary. Returns the answer for the window if it can't be used. */
export async function ensureEngine({ engine }: Pick<CoworkHandlerDeps, 'engine'>): Promise<EngineNotReady | null> {
  const status = await engine.ensureOpenClawRunningForCowork();
  return status.phase === OpenClawEnginePhase.Running ? null : getEngineNotReadyResponse(status);
}

function describe({ phase, message }: OpenClawEngineStatus): string {
  const comesUp = phase === OpenClawEnginePhase.Starting || phase === OpenClawEnginePhase.Installing;
  return comesUp ? t('coworkEngineStarting') : message || t('coworkEngineNotRunning');
}
