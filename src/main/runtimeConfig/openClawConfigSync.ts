/*
 * Turns the application's settings into the runtime's configuration file and reports whether it
 * changed and whether that calls for a restart. `sync` reads models, default selection and agents
 * once, then writes the full configuration or, without models and outside enterprise mode, a
 * minimal one; the agents' workspaces follow in both cases. The new content is compared with the
 * file on disk, and only a difference leads to a write. `collectSecretEnvVars` is a separate path
 * that gathers the values behind the placeholders, with a `UserSecrets` object of its own.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { gwDiagTs } from '@main/ground/localTime';
import { sanitizeUrlForLog, serializeForLog } from '@main/ground/logSanitizer';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import type { CoworkAgent } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { OPENCLAW_MODEL_COMPAT_PLUGIN_ID, type OpenClawConfig } from '@shared/runtime';
import type { OpenClawConfigSyncResult } from '../engine';
import { isServerKimiK3Candidate } from '../providers';
import { syncManagedSessionStore } from './agents/managedSessions';
import { modelCompatConfigChangeRequiresRestart, resolveModelCompatibility } from './compatibility/ownership';
import { describeChange, hasChanged, listChangedKeys, sectionOf } from './configChange';
import { ensureExecApprovalDefaults } from './execApprovals';
import { readFileOrEmpty, toConfigText } from './files';
import { OpenClawModelCatalog } from './providers/modelCatalog';
import { buildCompleteAgentModelDefaults } from './providers/modelDefaults';
import type { ProviderSelection, SelectionSurroundings } from './providers/selection';
import { buildAgentDefaults, buildAgentsList, keepValidAgents } from './sections/agents';
import { buildOpenClawMcpServers } from './sections/mcp';
import { buildRuntimeModels, type RuntimeModels, resolveDefaultSelection, toModelCatalog } from './sections/models';
import { buildPluginsSection } from './sections/plugins';
import { buildBrowserConfig, buildWebToolsConfig } from './sections/tools';
import type { ConfigSources } from './types';
import { UserSecrets } from './userSecrets';
import { syncWorkspaces } from './workspace/agentWorkspaces';
import { ensureDefaultIdentity } from './workspace/bootstrapFiles';
import { getMainAgentWorkspacePath } from './workspace/paths';

export interface ConfigSyncResult extends OpenClawConfigSyncResult {
  configPath: string;
  /**
   * Set only if the full configuration changed and the old file held an object. An empty list is
   * left out.
   */
  changedTopLevelKeys?: string[];
  agentsMdWarning?: string;
}

/** The settings of models and agents, read once for all files. */
interface Contents {
  models: RuntimeModels;
  /**
   * May be undefined in a full configuration too, in enterprise mode or if there are providers but
   * no default. The primary model is then an empty string and the session store isn't touched.
   */
  selection?: ProviderSelection;
  agents: CoworkAgent[];
}

/** Writes the runtime's configuration. Keeps no state of the application. */
export class OpenClawConfigSync {
  /**
   * Shared by the building of the models and the choice of the default, so both ask the same
   * catalogue, which builds its index once.
   */
  readonly surroundings: SelectionSurroundings;

  constructor(private readonly sources: ConfigSources) {
    // The catalogue calls this at its first lookup, not here, so a root that appears in between is
    // still found. The first existing root in the list wins.
    const findRuntimeRoot = () => sources.runtimeRoots.find(root => fs.existsSync(root)) ?? null;
    this.surroundings = { proxies: sources.proxies, catalog: new OpenClawModelCatalog(findRuntimeRoot) };
  }

  /** Writes changed files. The result says what the running gateway has to do. */
  sync(): ConfigSyncResult {
    const { sources, surroundings } = this;
    const configPath = sources.engineManager.getConfigPath();
    try {
      // Has to come first: it throws for models that can't be served, and at this point no file
      // has been written yet.
      this.refuseUnservableModels();
      const models = buildRuntimeModels(sources.apiConfig, surroundings);
      const selection = resolveDefaultSelection(sources.apiConfig, surroundings);
      const agents = keepValidAgents(sources.getAgents());
      // One provider is enough, even if no default could be chosen from it.
      const hasModels = selection || Object.keys(models.providers).length > 0;
      const result =
        hasModels || sources.isEnterprise()
          ? this.writeConfig(configPath, { models, selection, agents })
          : this.writeMinimalConfig(configPath);
      return { ...result, agentsMdWarning: this.syncWorkspaces(agents) };
    } catch (error) {
      // Failures of the steps above become a result instead of an exception, so callers have to
      // look at `ok`.
      return { ok: false, changed: false, configPath, error: errorText(error) };
    }
  }

  ensureDefaultIdentity(): void {
    ensureDefaultIdentity(getMainAgentWorkspacePath(this.sources.engineManager.getStateDir()));
  }

  /** Returns the values of all variables that the files may refer to. */
  collectSecretEnvVars(): Record<string, string> {
    // The rest object replaces `sources` here and holds only own properties. The functions called
    // on it must therefore be own properties of the sources, not methods inherited from a class.
    const { apiConfig, proxies, ...sources } = this.sources;
    const secrets = new UserSecrets();
    // The returned servers are dropped. The call is made for the values that it leaves in
    // `secrets`, and it is the same function that builds the file's section.
    buildOpenClawMcpServers(sources.getResolvedMcpServers(), secrets);
    for (const { pluginId, config } of sources.getUserPlugins()) secrets.conceal(config, 'plugin', pluginId);
    const { embeddingEnabled, embeddingRemoteApiKey } = sources.getCoworkConfig();
    // Later entries win if names collide, so enterprise secrets override everything above them.
    // The names of provider keys must match `apiKeyVariable`: "SERVER" becomes
    // CRUBEL_APIKEY_SERVER, which is what `apiKeyVariable('server')` returns. The fallback texts
    // keep a variable defined while its token or secret is missing.
    const variables = {
      ...Object.fromEntries(
        Object.entries(apiConfig.resolveAllProviderApiKeys()).map(([name, key]) => [`CRUBEL_APIKEY_${name}`, key]),
      ),
      CRUBEL_PROVIDER_API_KEY: 'legacy-unused',
      CRUBEL_PROXY_TOKEN: proxies.getCoworkOpenAICompatProxyToken() ?? 'unconfigured',
      CRUBEL_MCP_BRIDGE_SECRET: sources.getMcpBridgeSecret() || 'unconfigured',
      ...(embeddingEnabled && embeddingRemoteApiKey && { CRUBEL_EMBEDDING_API_KEY: embeddingRemoteApiKey }),
      ...secrets.variables,
      ...sources.getEnterpriseSecrets(),
    };
    // Sorting only serves the log, which shows names but no values.
    const names = Object.keys(variables).sort();
    console.info(`${gwDiagTs()} collectSecretEnvVars: ${names.length} keys: ${names.join(', ')}`);
    return variables;
  }

  private writeConfig(configPath: string, contents: Contents): ConfigSyncResult {
    const { engineManager } = this.sources;
    const { models, selection, agents } = contents;
    const currentText = readFileOrEmpty(configPath);
    // A missing or empty file counts as an empty object and so passes the `isRecord` checks. Text
    // that yields no object is still replaced, but without a list of changed keys.
    const current = currentText ? parseJson(currentText) : {};
    // The merge comes before the comparison, so that enterprise values count as part of the new
    // content and not as a difference to it.
    const config = this.sources.mergeEnterpriseConfig(this.buildConfig(contents, current));

    const changed = hasChanged(current, config);
    const changedTopLevelKeys = changed && isRecord(current) ? listChangedKeys(current, config) : undefined;
    if (changed) {
      // Logged before writing, so the difference is on record even if the write throws.
      this.logChange(models, current, config);
      this.write(configPath, config);
    }
    // A change to "mcp" is enough for a restart: the keys "mcp" and "skills" together ask for one,
    // while "skills" alone leaves the decision to the compatibility check.
    const needsRestart =
      changedTopLevelKeys?.includes('mcp') || (changed && modelCompatConfigChangeRequiresRestart(current, config));

    // Runs whether or not the file changed, and its result also counts as a change. It needs a
    // selection, so it is skipped without one.
    const sessionsChanged =
      selection !== undefined &&
      syncManagedSessionStore(engineManager.getStateDir(), agents, selection, toModelCatalog(models.providers));
    ensureExecApprovalDefaults(engineManager.getBaseDir());
    // Spreading a falsy value adds nothing, so `restartImpact` is missing, not false, if no
    // restart is needed.
    return {
      ok: true,
      changed: changed || sessionsChanged,
      configPath,
      ...(changedTopLevelKeys?.length && { changedTopLevelKeys }),
      ...(needsRestart && { restartImpact: 'restart' }),
    };
  }

  private logChange({ notes }: RuntimeModels, current: unknown, config: OpenClawConfig) {
    const { models, agents, mcp } = config;
    // `buildConfig` sets `agents` in every case. The assertion relies on the enterprise merge
    // keeping it.
    const { defaults } = agents!;
    const { executionMode } = this.sources.getCoworkConfig();
    // An address can contain a password.
    const providers = Object.entries(models?.providers ?? {}).map(([id, provider]) => [
      id,
      { ...provider, baseUrl: sanitizeUrlForLog(provider.baseUrl) },
    ]);
    const keyFields = { providers: Object.fromEntries(providers), model: defaults?.model };
    const withoutProviders =
      'enterprise mode: no API config resolved, generating full config with empty providers (enterprise merge will supply them)';
    const lines = [
      ...(providers.length ? [] : [withoutProviders]),
      `sandbox mode: ${defaults?.sandbox?.mode} (${executionMode || 'local'}, enterprise=${this.sources.isEnterprise()})`,
      `mcp.servers: ${Object.keys(mcp?.servers ?? {}).length} server(s)`,
      ...notes,
      `sync() managedConfig key fields: ${serializeForLog(keyFields)}`,
    ];
    for (const line of lines) console.info('[OpenClawConfigSync]', line);
    if (!isRecord(current)) return;
    for (const line of describeChange(current, config)) console.info(gwDiagTs(), line);
  }

  /**
   * Builds all sections anew from the settings. Only "gateway" and "plugins" get to see what the
   * current file contains; other sections added to the file by hand are not carried over.
   */
  private buildConfig({ models, selection, agents }: Contents, current: unknown): OpenClawConfig {
    const { sources } = this;
    const { providers } = models;
    const primaryModel = selection?.primaryModel ?? '';
    const stateDir = sources.engineManager.getStateDir();

    const pluginAvailable = sources.extensions.hasBundledOpenClawExtension(OPENCLAW_MODEL_COMPAT_PLUGIN_ID);
    const compatibility = resolveModelCompatibility(providers, models.compatibilityCandidates, pluginAvailable);
    const cowork = sources.getCoworkConfig();
    const webAccess = normalizeBrowserWebAccessConfig(sources.getBrowserWebAccessConfig());
    // Only lives as long as this call. Its values aren't read here, since the running process gets
    // them from `collectSecretEnvVars`.
    const secrets = new UserSecrets();
    const mcpServers = sources.getResolvedMcpServers();
    const hasModelDefaults = Object.keys(models.modelDefaults).length > 0;

    // In "gateway" the current section is spread first: keys that only the file has survive, while
    // mode, auth and tailscale are always reset. The escaped dollar sign writes the placeholder
    // itself, not the token. Without servers the "mcp" key is missing altogether instead of
    // holding an empty list.
    return {
      gateway: {
        ...sectionOf(current, 'gateway'),
        mode: 'local',
        auth: { mode: 'token', token: `\${OPENCLAW_GATEWAY_TOKEN}` },
        tailscale: { mode: 'off' },
      },
      models: { mode: 'replace', pricing: { enabled: false }, providers },
      agents: {
        defaults: buildAgentDefaults(cowork, {
          primaryModel,
          workspace: getMainAgentWorkspacePath(stateDir),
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
        existing: sectionOf(current, 'plugins'),
        providers,
        compatibility,
        secrets,
      }),
      ...(mcpServers.length && { mcp: { servers: buildOpenClawMcpServers(mcpServers, secrets) } }),
    };
  }

  /**
   * Used when there is no model to configure. Unlike the full path it doesn't touch sessions or
   * approval defaults, and it reports neither changed keys nor a restart.
   */
  private writeMinimalConfig(configPath: string): ConfigSyncResult {
    const currentText = readFileOrEmpty(configPath);
    const config = buildMinimalConfig(currentText);
    const changed = hasChanged(parseJson(currentText), config);
    if (changed) this.write(configPath, config);
    return { ok: true, changed, configPath };
  }

  /**
   * Adds "meta" only here, after the callers have compared, so the new timestamp isn't part of the
   * content they compare. The running version takes precedence over the desired one. Mode 0o600
   * lets only the owner read and write the file.
   */
  private write(configPath: string, config: object) {
    const { engineManager } = this.sources;
    const lastTouchedVersion = engineManager.getStatus().version ?? engineManager.getDesiredVersion();
    // Without "meta" the runtime considers the file damaged.
    const meta = { lastTouchedVersion: lastTouchedVersion || undefined, lastTouchedAt: new Date().toISOString() };
    atomicWriteFile(configPath, toConfigText({ ...config, meta }), 0o600);
  }

  private syncWorkspaces(agents: CoworkAgent[]): string | undefined {
    const { sources } = this;
    return syncWorkspaces(sources.engineManager.getStateDir(), agents, sources.getCoworkConfig().systemPrompt, {
      runtimeRoots: sources.runtimeRoots,
      userData: sources.userData,
      scheduledTaskPrompt: sources.buildScheduledTaskEnginePrompt(),
    });
  }

  private resolveSkillsExtraDirs(): string[] {
    const directory = path.join(this.sources.userData, 'SKILLs');
    try {
      // With `throwIfNoEntry: false` a missing directory gives undefined and no warning. Other
      // errors, such as denied access, end in the catch, and the configuration is then built
      // without the directory.
      return fs.statSync(directory, { throwIfNoEntry: false })?.isDirectory() ? [directory] : [];
    } catch (error) {
      console.warn('[OpenClawConfigSync] Failed to stat SKILLs directory:', error);
      return [];
    }
  }

  /** The account's Kimi K3 models only work with one request format. */
  private refuseUnservableModels() {
    // A missing, blank or "openai" format passes, regardless of case and surrounding spaces: "
    // OpenAI " is accepted, "anthropic" is listed.
    const unservable = this.sources.apiConfig.serverModels
      .getAllServerModelMetadata()
      .filter(model => isServerKimiK3Candidate(model) && !/^\s*(openai)?\s*$/i.test(model.apiFormat ?? ''))
      .map(({ modelId, apiFormat }) => `${modelId} (${apiFormat})`);
    if (!unservable.length) return;
    const rule = 'Kimi K3 package models require apiFormat "openai"';
    // Names all refused models at once. `sync` catches this and returns it as the error of its
    // result.
    throw new Error(`OpenClaw config sync failed: ${rule}: ${unservable.join(', ')}.`);
  }
}

/**
 * Returns the configuration without models. It keeps what the runtime has created, except its models, whose
 * placeholders may refer to variables that no longer exist.
 */
function buildMinimalConfig(currentText: string): Record<string, unknown> {
  const current = parseJson(currentText);
  const { gateway, plugins } = recordOf(current);
  // Decides between keeping and resetting: `{ mode: 'local', auth }` shrinks to `{ mode: 'local'
  // }`, but a gateway with another mode, or with none, is kept whole.
  const isOtherGateway = isRecord(gateway) && gateway.mode !== 'local';
  return { gateway: isOtherGateway ? gateway : { mode: 'local' }, ...(plugins !== undefined && { plugins }) };
}
