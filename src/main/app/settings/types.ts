import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '../../engine/types';

export interface ImpactDecision {
  impact: 'none' | 'sync' | 'restart';
  reasons: string[];
}

/** What a change of the settings asks of the agent runtime. */
export interface EngineSettings {
  phase(): string;
  sync(options: OpenClawConfigApplyOptions): Promise<Pick<OpenClawConfigApplyResult, 'success' | 'error'>>;
  restartGateway(reason: string): unknown;
  classifyAppConfigChange(previous: unknown, next: unknown): ImpactDecision;
  removeImpactDecisionReasons(decision: ImpactDecision, reasons: string[]): ImpactDecision;
}
