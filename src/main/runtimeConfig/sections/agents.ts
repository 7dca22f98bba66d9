/*
 * Writes the agents' part of the runtime configuration: the defaults that agents share and the
 * list of single agents. The defaults draw on the general settings, with the main agent's working
 * directory taking precedence. The list starts with the main agent, whether or not it is stored,
 * followed by the managed ones.
 */
import path from 'node:path';
import { AgentId, DefaultAgentProfile } from '@shared/agents/constants';
import { isValidAgentId } from '@shared/cowork/agentId';
import type { CoworkAgent, CoworkConfig } from '@shared/cowork/records';
import { isEmbeddingProvider } from '@shared/memory/embeddingProviders';
import type { AgentConfig, AgentDefaults } from '@shared/runtime';
import { buildAgentEntry, buildManagedAgentEntries } from '../agents/agentEntries';
import type { ProviderModelCatalog } from '../agents/agentModelRefs';
import { envPlaceholder } from '../providers/descriptors';
import type { AgentModelDefaults } from '../providers/modelDefaults';

/**
 * Four hours.
 */
export const OPENCLAW_AGENT_TIMEOUT_SECONDS = 14_400;
const OPENCLAW_HEARTBEAT_EVERY_ENABLED = '30m';
/**
 * An interval of zero stands for a heartbeat that is switched off.
 */
const OPENCLAW_HEARTBEAT_EVERY_DISABLED = '0m';

const SANDBOX_MODES = { local: 'off', auto: 'non-main', sandbox: 'all' } as const;

/** Removes agents whose ids can't be used as a directory name. */
export function keepValidAgents(agents: CoworkAgent[]): CoworkAgent[] {
  return agents.filter(({ id }) => {
    if (isValidAgentId(id)) return true;
    console.warn(`[OpenClawConfigSync] Passed over agent "${id}": its id cannot name a directory.`);
    return false;
  });
}

export interface AgentDefaultsFacts {
  primaryModel: string;
  workspace: string;
  agents: CoworkAgent[];
  modelDefaults?: AgentModelDefaults;
}

export function buildAgentDefaults(config: CoworkConfig, facts: AgentDefaultsFacts): AgentDefaults {
  const main = facts.agents.find(({ id }) => id === AgentId.Main);
  // `||` instead of `??`, because a blank directory must also fall through to the general one. If
  // both are blank, `cwd` is left out altogether.
  const cwd = main?.workingDirectory.trim() || config.workingDirectory.trim();
  // An unknown execution mode falls back to the local one, hence no sandbox. The heartbeat stops
  // only on an explicit false; a missing setting leaves it at 30 minutes.
  return {
    timeoutSeconds: OPENCLAW_AGENT_TIMEOUT_SECONDS,
    model: { primary: facts.primaryModel },
    sandbox: { mode: SANDBOX_MODES[config.executionMode as keyof typeof SANDBOX_MODES] ?? SANDBOX_MODES.local },
    workspace: facts.workspace,
    mediaMaxMb: 30,
    compaction: { truncateAfterCompaction: true, maxActiveTranscriptBytes: '32mb' },
    ...(cwd && { cwd: path.resolve(cwd) }),
    memorySearch: buildMemorySearch(config),
    heartbeat: {
      every:
        config.openClawHeartbeatEnabled === false
          ? OPENCLAW_HEARTBEAT_EVERY_DISABLED
          : OPENCLAW_HEARTBEAT_EVERY_ENABLED,
      target: 'none',
      lightContext: true,
      isolatedSession: true,
      skipWhenBusy: true,
    },
    models: facts.modelDefaults,
  };
}

/** The runtime's default tokenizer can't split Chinese, Japanese and Korean text. */
const FULL_TEXT_INDEX = { tokenizer: 'trigram' };

function buildMemorySearch(config: CoworkConfig) {
  // Without embeddings the search stays enabled but relies on the full-text index, with the vector
  // store switched off.
  if (!config.embeddingEnabled) {
    const store = { fts: FULL_TEXT_INDEX, vector: { enabled: false } };
    return { enabled: true, provider: 'none', fallback: 'none', store };
  }
  // An unrecognised provider becomes "openai". Empty settings are omitted instead of written as
  // blanks, and the key appears as a placeholder, never as its value. A vector weight of 0 is
  // respected, since `??` replaces just a missing one.
  return {
    enabled: true,
    provider: isEmbeddingProvider(config.embeddingProvider) ? config.embeddingProvider : 'openai',
    ...(config.embeddingModel && { model: config.embeddingModel }),
    remote: {
      ...(config.embeddingRemoteBaseUrl && { baseUrl: config.embeddingRemoteBaseUrl }),
      ...(config.embeddingRemoteApiKey && { apiKey: envPlaceholder('CRUBEL_EMBEDDING_API_KEY') }),
    },
    query: { hybrid: { vectorWeight: config.embeddingVectorWeight ?? 0.7 } },
    store: { fts: FULL_TEXT_INDEX },
  };
}

export function buildAgentsList(
  agents: CoworkAgent[],
  fallbackPrimaryModel: string,
  stateDir: string,
  availableProviders: ProviderModelCatalog,
): AgentConfig[] {
  // The runtime needs a main entry in any case, so a minimal one with the fallback model is made
  // up when none is stored.
  const main = agents.find(({ id }) => id === AgentId.Main);
  const mainEntry: AgentConfig = main
    ? buildAgentEntry(main, fallbackPrimaryModel, { availableProviders })
    : {
        id: AgentId.Main,
        default: true,
        identity: { name: DefaultAgentProfile.Name },
        model: { primary: fallbackPrimaryModel },
      };
  return [mainEntry, ...buildManagedAgentEntries({ agents, fallbackPrimaryModel, stateDir, availableProviders })];
}
