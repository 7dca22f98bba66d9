/*
 * Types only: the settings record for cowork sessions, and the record of one plugin that the user
 * has installed.
 */
import type { CoworkMemoryGuardLevel } from '../enums';

export interface CoworkConfig {
  workingDirectory: string;
  systemPrompt: string;
  /**
   * This field and `agentEngine` admit a single value each, so assigning any other literal is a
   * compile error until the type is widened.
   */
  executionMode: 'local';
  agentEngine: 'openclaw';
  codingOptimizationEnabled: boolean;
  memoryEnabled: boolean;
  memoryImplicitUpdateEnabled: boolean;
  memoryLlmJudgeEnabled: boolean;
  memoryGuardLevel: CoworkMemoryGuardLevel;
  memoryUserMemoriesMaxItems: number;
  skipMissedJobs: boolean;
  openClawHeartbeatEnabled: boolean;
  embeddingEnabled: boolean;
  embeddingProvider: string;
  embeddingModel: string;
  embeddingLocalModelPath: string;
  embeddingVectorWeight: number;
  embeddingRemoteBaseUrl: string;
  embeddingRemoteApiKey: string;
  dreamingEnabled: boolean;
  /** A cron expression. */
  dreamingFrequency: string;
  dreamingModel: string;
  dreamingTimezone: string;
}

export interface CoworkUserPlugin {
  pluginId: string;
  source: 'npm' | 'clawhub' | 'git' | 'local' | 'openclaw';
  spec: string;
  /**
   * May be absent whatever `source` says, since the type does not tie the two together.
   */
  registry?: string;
  version?: string;
  enabled: boolean;
  installedAt: number;
  /** May contain secrets. */
  config?: Record<string, unknown>;
}
