import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';

const TEXTS: Partial<Record<OpenClawEnginePhase, TextKey>> = {
  [OpenClawEnginePhase.NotInstalled]: 'coworkOpenClawNotInstalledNotice',
  [OpenClawEnginePhase.Installing]: 'coworkOpenClawInstalling',
  [OpenClawEnginePhase.Ready]: 'coworkOpenClawReadyNotice',
  [OpenClawEnginePhase.Starting]: 'coworkOpenClawStarting',
  [OpenClawEnginePhase.Error]: 'coworkOpenClawError',
};

export const resolveEngineStatusText = ({ phase }: OpenClawEngineStatus): string =>
  t(TEXTS[phase] ?? 'coworkOpenClawRunning');

const TAKES_TURNS: readonly OpenClawEnginePhase[] = [
  OpenClawEnginePhase.Running,
  OpenClawEnginePhase.Ready,
  OpenClawEnginePhase.Error,
];

/** Nothing but the user brings it up again. */
export const hasEngineFailed = ({ phase }: OpenClawEngineStatus): boolean =>
  phase === OpenClawEnginePhase.Error || phase === OpenClawEnginePhase.NotInstalled;

/** An engine that is installed but does not run is started by the turn that needs it. */
export const isEngineReadyForSession = ({ phase }: OpenClawEngineStatus): boolean => TAKES_TURNS.includes(phase);
