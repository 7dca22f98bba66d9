/*
 * Reads and changes the cowork settings, and passes a change on to the parts that depend on it. A
 * change is screened and stored first; then the settings from before and after are compared to
 * decide whether the engine's configuration must be synced and its gateway restarted. The settings
 * therefore stay stored even if the sync fails.
 */
import type { MainBridge } from '@main/bridge';
import { classifyCoworkConfigChange, OpenClawConfigImpact } from '@main/engine';
import { applyMemorySwitch } from '@main/runtimeConfig';
import { cowork } from '@shared/cowork/bridge';
import { CoworkMemoryGuardLevel } from '@shared/cowork/enums';
import type { CoworkConfig } from '@shared/cowork/records';
import { isEmbeddingProvider } from '@shared/memory/embeddingProviders';
import { ENGINE_NOT_READY_CODE } from '@shared/openclawEngine/records';
import { isValueOf } from '@shared/valueOf';
import { clampMemoryUserMemoriesMaxItems } from '../store/config';
import type { CoworkHandlerDeps } from './deps';

/**
 * Switches that `screenConfig` accepts only as real booleans. The text "true" is dropped, not
 * converted.
 */
const FLAGS = [
  'codingOptimizationEnabled',
  'memoryEnabled',
  'memoryImplicitUpdateEnabled',
  'memoryLlmJudgeEnabled',
  'skipMissedJobs',
  'openClawHeartbeatEnabled',
] as const;

export function registerSettingsRequests({ handle }: MainBridge, deps: CoworkHandlerDeps): void {
  handle(cowork.getConfig, 'Failed to get config', () => ({ config: deps.getCoworkStore().getConfig() }));
  handle(cowork.setConfig, 'Failed to set config', config => setConfig(deps, config));
}

/** Stores the settings, and applies them to the runtime if necessary. */
async function setConfig({ getCoworkStore, engine, skills }: CoworkHandlerDeps, config: Partial<CoworkConfig>) {
  const store = getCoworkStore();
  // Must be read before the write, since both comparisons below need the old values.
  const previous = store.getConfig();
  store.setConfig(screenConfig(config));
  const { workingDirectory } = config;
  // An undefined directory means that the request does not change it.
  if (workingDirectory !== undefined && workingDirectory !== previous.workingDirectory) {
    skills.handleWorkingDirectoryChange();
  }
  // Takes the value from the store, because a partial request may lack `memoryEnabled` or contain
  // an invalid one.
  applyMemorySwitch(engine.getOpenClawEngineManager().getStateDir(), store.getConfig().memoryEnabled);
  const { impact } = classifyCoworkConfigChange(previous, store.getConfig());
  if (impact === OpenClawConfigImpact.None) return {};

  // Any impact other than `None` gets here, but only `Restart` asks for a restart of a running
  // gateway.
  const applied = await engine.syncOpenClawConfig({
    reason: 'cowork-config-change',
    restartGatewayIfRunning: impact === OpenClawConfigImpact.Restart,
  });
  if (applied.success) return {};
  // Returned, not thrown, so that the caller also gets the code and the engine's status.
  return {
    success: false,
    code: ENGINE_NOT_READY_CODE,
    error: applied.error || 'OpenClaw config sync failed.',
    engineStatus: applied.status ?? engine.getOpenClawEngineManager().getStatus(),
  };
}

/** Drops invalid fields, so that the stored values stay. */
function screenConfig(config: Partial<CoworkConfig>): Partial<CoworkConfig> {
  const flags = Object.fromEntries(FLAGS.map(name => [name, flag(config[name])]));
  const maxItems = config.memoryUserMemoriesMaxItems;
  // The order matters: the screened fields come after `...config` and so replace the raw ones,
  // even with undefined.
  return {
    ...config,
    ...flags,
    executionMode: (config.executionMode as string) === 'container' ? 'local' : config.executionMode,
    agentEngine: config.agentEngine === 'openclaw' ? 'openclaw' : undefined,
    memoryGuardLevel: isValueOf(CoworkMemoryGuardLevel, config.memoryGuardLevel) ? config.memoryGuardLevel : undefined,
    memoryUserMemoriesMaxItems: Number.isFinite(maxItems) ? clampMemoryUserMemoriesMaxItems(maxItems) : undefined,
    ...normalizeEmbeddingConfig(config),
  };
}

function normalizeEmbeddingConfig(config: Partial<CoworkConfig>): Partial<CoworkConfig> {
  // Limited to the range from 0 to 1: 1.4 becomes 1 and -0.2 becomes 0. NaN, infinity or a missing
  // weight becomes undefined.
  const weight = config.embeddingVectorWeight;
  return {
    embeddingEnabled: flag(config.embeddingEnabled),
    embeddingProvider: isEmbeddingProvider(config.embeddingProvider) ? config.embeddingProvider : undefined,
    embeddingModel: trimmed(config.embeddingModel),
    embeddingLocalModelPath: trimmed(config.embeddingLocalModelPath),
    embeddingRemoteBaseUrl: trimmed(config.embeddingRemoteBaseUrl),
    embeddingRemoteApiKey: trimmed(config.embeddingRemoteApiKey),
    embeddingVectorWeight: Number.isFinite(weight) ? Math.min(1, Math.max(0, weight!)) : undefined,
  };
}

/**
 * Tests the type, not the truth, so false is kept and a switch can be turned off.
 */
const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined);
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : undefined);
