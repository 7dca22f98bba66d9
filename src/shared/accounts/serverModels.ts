import type { ModelRuntimeProfile } from '../providers/runtimeProfiles';

/** A model from the account service's list. */
export interface ServerModelItem {
  modelId: string;
  modelName?: string;
  /** The maker of the model. */
  provider?: string;
  apiFormat?: string;
  runtimeProfile?: unknown;
  supportsImage?: boolean;
  supportsVideo?: boolean;
  supportsThinking?: boolean;
  supportsToolCalling?: boolean;
  agenticReady?: boolean;
  contextWindow?: number;
  maxTokens?: number;
  explicitContextCache?: boolean;
  description?: string;
  costMultiplier?: number;
}

export type ServerModelMetadata = Omit<ServerModelItem, 'runtimeProfile'> & { runtimeProfile?: ModelRuntimeProfile };
