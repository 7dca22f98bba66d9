import type { Main } from '@main/app/types';
import { serializeForLog } from '@main/ground/logSanitizer';
import type { McpServers } from '@main/mcp';
import type { SkillManager } from '@main/skills';
import { enterprise } from '@shared/app/bridge';
import type { CoworkConfig } from '@shared/cowork/records';
import { UserSecrets } from '../userSecrets';
import { concealSecrets } from './concealSecrets';
import {
  type EnterpriseConfigManifest,
  type Fields,
  readEnterpriseOpenClawConfig,
  readManifest,
  recordAt,
  resolveEnterpriseConfigPath,
  valueAt,
} from './configPackage';
import { type AgentTarget, syncOpenClawAgentList } from './importAgents';
import { syncAgents, syncMcpServers, syncPlugins, syncSkills } from './importFiles';
import { readPrimaryModel, syncModelConfig } from './importProviders';
import { mergeOpenClawConfigs } from './mergeConfigs';
import { resolveMergeMode, VersionImport } from './versionImport';

const MANIFEST_KEY = 'enterprise_config';

export interface EnterpriseSettingsTargets {
  coworkSetConfig(updates: Partial<CoworkConfig>): void;
  agents: AgentTarget;
}

export interface EnterpriseFileTargets {
  skills: SkillManager;
  mcpServers: McpServers;
  /** The main agent's. */
  workspace: string;
}

/** The settings that an organisation has put into the user's data directory. */
export class EnterpriseConfig {
  private manifest?: EnterpriseConfigManifest;

  constructor(
    private readonly userData: string,
    private readonly store: { get(key: string): unknown; set(key: string, value: unknown): void },
  ) {}

  /** Stays true after the package was removed. */
  isEnterprise(): boolean {
    return this.store.get(MANIFEST_KEY) !== undefined;
  }

  /** Imports the settings. Has to be called before anybody reads them. */
  importSettings({ coworkSetConfig, agents }: EnterpriseSettingsTargets): void {
    const configPath = resolveEnterpriseConfigPath(this.userData);
    if (!configPath) return;
    try {
      this.manifest = readManifest(configPath);
    } catch (error) {
      console.error('[Enterprise] failed to parse manifest.json, skipping enterprise config:', error);
      return;
    }
    const { name, version, autoAcceptPrivacy } = this.manifest;
    console.info(`[Enterprise] detected enterprise config: ${name} v${version}`);
    console.info('[Enterprise] manifest:', serializeForLog(this.manifest));
    this.store.set(MANIFEST_KEY, this.manifest);
    if (autoAcceptPrivacy) this.store.set('privacy_agreed', true);
    if (!valueAt(this.manifest, 'sync', 'openclaw')) return;

    const read = () => readEnterpriseOpenClawConfig(configPath);
    attempt('sync model config', () => syncModelConfig(read(), this.store));
    attempt('sync cowork config', () => syncCoworkConfig(read(), coworkSetConfig));
    attempt('sync OpenClaw agents', () => syncOpenClawAgentList(read(), agents));
  }

  /** Copies skills, servers and the agent's files. Has to be called before the first configuration of the runtime. */
  async importFiles({ skills, mcpServers, workspace }: EnterpriseFileTargets): Promise<void> {
    const configPath = resolveEnterpriseConfigPath(this.userData);
    if (!configPath || !this.manifest) return;
    const sync = recordAt(this.manifest, 'sync');
    const version = new VersionImport(this.store, this.manifest.version);
    await version.run('skills', sync.skills, mode => syncSkills(configPath, mode, skills));
    if (sync.agents) attempt('sync agent files', () => syncAgents(configPath, sync.agents === 'force', workspace));
    if (sync.plugins) attempt('sync plugins', () => syncPlugins(configPath, resolveMergeMode(sync.plugins)));
    await version.run('MCP servers', sync.mcp, mode => syncMcpServers(configPath, mode, mcpServers));
    version.end();
    console.info('[Enterprise] config sync completed');
  }

  /** Lays the package over the configuration for the runtime. Without a usable package it stays as it is. */
  mergeConfig<Config extends object>(config: Config): Config {
    const packaged = this.readOpenClawConfig(error =>
      console.error('[Enterprise] failed to merge enterprise openclaw.json:', error),
    );
    if (!packaged) return config;
    return mergeOpenClawConfigs(config as Fields, concealSecrets(packaged, new UserSecrets())) as Config;
  }

  /** Returns the secrets of the package by the variables that the merged configuration refers to. */
  getSecretVariables(): Record<string, string> {
    const secrets = new UserSecrets();
    concealSecrets(this.readOpenClawConfig() ?? {}, secrets);
    return secrets.variables;
  }

  /** Returns the package's default model, or an empty text. Only the runtime may have its key. */
  getPrimaryModel(): string {
    return readPrimaryModel(this.readOpenClawConfig() ?? {});
  }

  private readOpenClawConfig(onError: (error: unknown) => void = () => {}): Fields | undefined {
    const configPath = this.isEnterprise() ? resolveEnterpriseConfigPath(this.userData) : null;
    try {
      return configPath ? readEnterpriseOpenClawConfig(configPath) : undefined;
    } catch (error) {
      onError(error);
      return undefined;
    }
  }
}

/** Opens the package for the domains that need it before its import. */
export function openEnterpriseConfig({ shell, store, bridge }: Main): EnterpriseConfig {
  bridge.answer(enterprise.getConfig, () => store.get(MANIFEST_KEY) ?? null);
  return new EnterpriseConfig(shell.app.paths.userData, store);
}

/** Returns undefined after a failure: one broken part of a package does not keep the others. */
function attempt<Result>(what: string, step: () => Result): Result | undefined {
  try {
    return step();
  } catch (error) {
    console.error(`[Enterprise] failed to ${what}:`, error);
    return undefined;
  }
}

const SANDBOX_MODE_MAP: Record<string, string> = { off: 'local', 'non-main': 'auto', all: 'sandbox' };

function syncCoworkConfig(
  config: Fields | undefined,
  coworkSetConfig: EnterpriseSettingsTargets['coworkSetConfig'],
): void {
  if (!config) return;
  const executionMode = SANDBOX_MODE_MAP[String(valueAt(config, 'agents', 'defaults', 'sandbox', 'mode'))];
  const workingDirectory = valueAt(config, 'agents', 'defaults', 'cwd');
  const updates: Partial<CoworkConfig> = {
    agentEngine: 'openclaw',
    // The store replaces modes that don't exist here.
    ...(executionMode && { executionMode: executionMode as CoworkConfig['executionMode'] }),
    ...(typeof workingDirectory === 'string' && workingDirectory && { workingDirectory }),
  };
  coworkSetConfig(updates);
  console.info('[Enterprise] synced cowork config:', JSON.stringify(updates));
}
