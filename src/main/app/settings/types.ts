import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '../../engine';

/** The agent runtime as the settings reach it. */
export interface EngineSettings {
  getPhase(): string;
  syncOpenClawConfig(
    options: OpenClawConfigApplyOptions,
  ): Promise<Pick<OpenClawConfigApplyResult, 'success' | 'error'>>;
  restartGateway(reason: string): unknown;
}
