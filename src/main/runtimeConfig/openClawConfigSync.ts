import fs from 'node:fs';
import path from 'node:path';
import { gwDiagTs } from '@main/app/log/localTime';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import { isRecord, parseJson } from '@shared/json';
import { OPENCLAW_MODEL_COMPAT_PLUGIN_ID, type OpenClawConfig } from '@shared/runtime';
import { serializeForLog } from '../app/logSanitizer';
import type { OpenClawConfigSyncResult } from '../engine';
import { isServerKimiK3Candidate } from '../providers';
import { syncManagedSessionStore } from './agents/managedSessions';
import { modelCompatConfigChangeRequiresRestart, resolveModelCompatibility } from './compatibility/ownership';
import { ensureExecApprovalDefaults } from './execApprovals';
import { atomicWriteFile, readFileOrEmpty, toConfigText } from './files';
import { buildMinimalConfig } from './minimalConfig';
import { OpenClawModelCatalog } from './providers/modelCatalog';
import { buildCompleteAgentModelDefaults } from './providers/modelDefaults';
import type { SelectionSurroundings } from './providers/selection';
import { buildAgentDefaults, buildAgentsList, keepValidAgents } from './sections/agents';
import { buildOpenClawMcpServers } from './sections/mcp';
import { buildRuntimeModels, type RuntimeModels, toModelCatalog } from './sections/models';
import { buildPluginsSection } from './sections/plugins';
import { buildBrowserConfig, buildWebToolsConfig } from './sections/tools';
import type { ConfigSources } from './types';
import { UserSecrets } from './userSecrets';
import { syncWorkspaces } from './workspace/agentWorkspaces';
import { getMainAgentWorkspacePath } from './workspace/paths';

export interface ConfigSyncResult extends OpenClawConfigSyncResult {
  configPath: string;
  changedTopLevelKeys?: string[];
  agentsMdWarning?: string;
}

const section = (config: unknown, name: string) => {
  const value = isRecord(config) ? config[name] : undefined;
  return isRecord(value) ? value : {};
};

/** The one writer of the runtime's configuration. It keeps no copy of the application's state. */
export class OpenClawConfigSync {
  readonly surroundings: SelectionSurroundings;

  constructor(private readonly sources: ConfigSources) {
    const findRuntimeRoot = () => sources.runtimeRoots.find(root => fs.existsSync(root)) ?? null;
    this.surroundings = { proxies: sources.proxies, catalog: new OpenClawModelCatalog(findRuntimeRoot) };
  }

  /** Writes what changed and says what that asks of a running gateway. */
  sync(_reason: string): ConfigSyncResult {
    const { sources } = this;
    const configPath = sources.engineManager.getConfigPath();
    try {
      this.refuseUnservableModels();
      const models = buildRuntimeModels(sources.apiConfig, this.surroundings);
      const hasModels = models.primaryModel || Object.keys(models.providers).length || sources.isEnterprise();
      const result = hasModels ? this.writeConfig(configPath, models) : this.writeMinimalConfig(configPath);
      return { ...result, agentsMdWarning: this.syncWorkspaces() };
    } catch (error) {
      return { ok: false, changed: false, configPath, error: error instanceof Error ? error.message : String(error) };
    }
  }

  /** The values of all variables that the file may name. */
  collectSecretEnvVars(): Record<string, string> {
    const { apiConfig, proxies, ...sources } = this.sources;
    const secrets = new UserSecrets();
    buildOpenClawMcpServers(sources.getResolvedMcpServers(), secrets);
    for (const { pluginId, config } of sources.getUserPlugins()) secrets.conceal(config, 'plugin', pluginId);
    const { embeddingEnabled, embeddingRemoteApiKey } = sources.getCoworkConfig();
    const variables = {
      ...Object.fromEntries(
        Object.entries(apiConfig.resolveAllProviderApiKeys()).map(([name, key]) => [`CRUBEL_APIKEY_${name}`, key]),
      ),
      CRUBEL_PROVIDER_API_KEY: 'legacy-unused',
      CRUBEL_PROXY_TOKEN: proxies.getCoworkOpenAICompatProxyToken() ?? 'unconfigured',
      CRUBEL_MCP_BRIDGE_SECRET: sources.getMcpBridgeSecret() || 'unconfigured',
      ...(embeddingEnabled && embeddingRemoteApiKey && { CRUBEL_EMBEDDING_API_KEY: embeddingRemoteApiKey }),
      ...secrets.variables,
    };
    const names = Object.keys(variables).sort();
    console.info(`${gwDiagTs()} collectSecretEnvVars: ${names.length} keys: ${names.join(', ')}`);
    return variables;
  }

  private writeConfig(configPath: string, models: RuntimeModels): ConfigSyncResult {
    const { engineManager } = this.sources;
    const currentText = readFileOrEmpty(configPath);
    const current = parseJson(currentText);
    const config = this.buildConfig(models, current);
    console.info('[OpenClawConfigSync] sync() managedConfig key fields:', serializeForLog(models.primaryModel));

    const changed = differs(current, config);
    const changedTopLevelKeys = changed && isRecord(current) ? listChangedKeys(current, config) : undefined;
    if (changed) this.write(configPath, config);
    const needsRestart =
      changedTopLevelKeys?.includes('mcp') || (changed && modelCompatConfigChangeRequiresRestart(current, config));

    const sessionsChanged =
      models.selection !== undefined &&
      syncManagedSessionStore(
        engineManager.getStateDir(),
        this.agents(),
        models.selection,
        toModelCatalog(models.providers),
      );
    ensureExecApprovalDefaults(engineManager.getBaseDir());
    return {
      ok: true,
      changed: changed || sessionsChanged,
      configPath,
      ...(changedTopLevelKeys?.length && { changedTopLevelKeys }),
      ...(needsRestart && { restartImpact: 'restart' }),
    };
  }

  private buildConfig(models: RuntimeModels, current: unknown): OpenClawConfig {
    const { sources } = this;
    const { providers, primaryModel } = models;
    const stateDir = sources.engineManager.getStateDir();
    const workspace = getMainAgentWorkspacePath(stateDir);
    fs.mkdirSync(workspace, { recursive: true });

    const pluginAvailable = sources.extensions.hasBundledOpenClawExtension(OPENCLAW_MODEL_COMPAT_PLUGIN_ID);
    const compatibility = resolveModelCompatibility(providers, models.compatibilityCandidates, pluginAvailable);
    const cowork = sources.getCoworkConfig();
    const webAccess = normalizeBrowserWebAccessConfig(sources.getBrowserWebAccessConfig());
    const secrets = new UserSecrets();
    const mcpServers = sources.getResolvedMcpServers();
    const agents = this.agents();
    const hasModelDefaults = Object.keys(models.modelDefaults).length > 0;

    return {
      gateway: {
        ...section(current, 'gateway'),
        mode: 'local',
        auth: { mode: 'token', token: `\${OPENCLAW_GATEWAY_TOKEN}` },
        tailscale: { mode: 'off' },
      },
      models: { mode: 'replace', pricing: { enabled: false }, providers },
      agents: {
        defaults: buildAgentDefaults(cowork, {
          primaryModel,
          workspace,
          agents,
          modelDefaults: hasModelDefaults
            ? buildCompleteAgentModelDefaults(providers, models.modelDefaults)
            : undefined,
        }),
        list: buildAgentsList(agents, primaryModel, stateDir, toModelCatalog(providers)),
      },
      session: sources.getSessionConfig(),
      commands: { ownerAllowFrom: [] },
      tools: buildWebToolsConfig(webAccess),
      browser: buildBrowserConfig(webAccess, sources.systemProxy),
      skills: {
        entries: Object.fromEntries(sources.getSkillsList().map(({ id, enabled }) => [id, { enabled }])),
        load: { extraDirs: this.resolveSkillsExtraDirs(), watch: true },
      },
      cron: {
        enabled: true,
        store: path.join(stateDir, 'cron', 'jobs.json'),
        skipMissedJobs: cowork.skipMissedJobs === true,
        maxConcurrentRuns: 3,
        sessionRetention: '7d',
      },
      plugins: buildPluginsSection(sources, {
        existing: section(current, 'plugins'),
        providers,
        compatibility,
        secrets,
      }),
      ...(mcpServers.length && { mcp: { servers: buildOpenClawMcpServers(mcpServers, secrets) } }),
    };
  }

  private writeMinimalConfig(configPath: string): ConfigSyncResult {
    const currentText = readFileOrEmpty(configPath);
    const config = buildMinimalConfig(currentText);
    const changed = differs(parseJson(currentText), config);
    if (changed) this.write(configPath, config);
    return { ok: true, changed, configPath };
  }

  private write(configPath: string, config: object) {
    const { engineManager } = this.sources;
    const lastTouchedVersion = engineManager.getStatus().version ?? engineManager.getDesiredVersion();
    // The runtime takes a file whose "meta" has gone for a damaged one.
    const meta = { lastTouchedVersion: lastTouchedVersion || undefined, lastTouchedAt: new Date().toISOString() };
    atomicWriteFile(configPath, toConfigText({ ...config, meta }), 0o600);
  }

  private syncWorkspaces(): string | undefined {
    const { sources } = this;
    return syncWorkspaces(sources.engineManager.getStateDir(), this.agents(), sources.getCoworkConfig().systemPrompt, {
      runtimeRoots: sources.runtimeRoots,
      userData: sources.userData,
      scheduledTaskPrompt: sources.buildScheduledTaskEnginePrompt(),
    });
  }

  private agents() {
    return keepValidAgents(this.sources.getAgents());
  }

  private resolveSkillsExtraDirs(): string[] {
    const directory = path.join(this.sources.userData, 'SKILLs');
    return fs.statSync(directory, { throwIfNoEntry: false })?.isDirectory() ? [directory] : [];
  }

  /** The account's Kimi K3 models can only be driven in one format. */
  private refuseUnservableModels() {
    const unservable = this.sources.apiConfig.serverModels
      .getAllServerModelMetadata()
      .filter(model => isServerKimiK3Candidate(model) && model.apiFormat?.trim().toLowerCase() !== 'openai')
      .map(({ modelId, apiFormat }) => `${modelId} (${apiFormat})`);
    if (!unservable.length) return;
    const rule = 'Kimi K3 package models require apiFormat "openai"';
    throw new Error(`OpenClaw config sync failed: ${rule}: ${unservable.join(', ')}.`);
  }
}

/** Compared as the file would hold them, without the stamp of the last write. */
function differs(current: unknown, next: object): boolean {
  return !isRecord(current) || JSON.stringify({ ...current, meta: undefined }) !== JSON.stringify(next);
}

function listChangedKeys(current: Record<string, unknown>, next: OpenClawConfig): string[] {
  const written = next as Record<string, unknown>;
  const keys = new Set([...Object.keys(current), ...Object.keys(written)]);
  keys.delete('meta');
  const changed = [...keys].filter(key => JSON.stringify(current[key]) !== JSON.stringify(written[key]));
  console.info(`${gwDiagTs()} top-level changed keys: ${changed.join(', ') || '(none)'}`);
  return changed;
}
