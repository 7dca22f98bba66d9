import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { TextKey } from '@window/texts';
import { t } from '../i18n';

const TEXTS: Partial<Record<OpenClawEnginePhase, TextKey>> = {
  [OpenClawEnginePhase.NotInstalled]: 'coworkOpenClawNotInstalledNotice',
  [OpenClawEnginePhase.Installing]: 'coworkOpenClawInstalling',
  [OpenClawEnginePhase.Ready]: 'coworkOpenClawReadyNotice',
  [OpenClawEnginePhase.Starting]: 'coworkOpenClawStarting',
  [OpenClawEnginePhase.Error]: 'coworkOpenClawError',
  [OpenClawEnginePhase.Running]: 'coworkOpenClawRunning',
};

/** Phases of later versions are described by their own message. */
export function resolveOpenClawStatusText(status: OpenClawEngineStatus | null): string {
  const key = TEXTS[status?.phase ?? OpenClawEnginePhase.NotInstalled];
  return key ? t(key) : status?.message?.trim() || t('coworkOpenClawRunning');
}

const TAKES_TURNS: readonly OpenClawEnginePhase[] = [
  OpenClawEnginePhase.Running,
  OpenClawEnginePhase.Ready,
  OpenClawEnginePhase.Error,
];

/** In these phases the engine does not recover by itself. */
export const hasEngineFailed = ({ phase }: OpenClawEngineStatus): boolean =>
  phase === OpenClawEnginePhase.Error || phase === OpenClawEnginePhase.NotInstalled;

/** An installed engine that is not running also counts as ready: the next turn starts it. */
export const isEngineReadyForSession = ({ phase }: OpenClawEngineStatus): boolean => TAKES_TURNS.includes(phase);
