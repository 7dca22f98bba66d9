import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';
import { runCommand } from '@main/ground/runCommand';
import { buildEnvForConfig, type CoworkApiConfig } from '@main/providers';
import { COWORK_TEMP_DIR_NAME } from '@shared/cowork/constants';
import type { ProgramPlace } from '../installation/runtimeDirectory';
import { CoworkLog } from './coworkLog';
import { askLoginShellPath } from './loginShell';
import { ensureElectronNodeShim } from './nodeShims';
import { appendEnvPath, mergeLoginShellPath, mergeNoProxyValue, withoutPackageManagerRun } from './pathList';
import { completeProxyVariables, type SystemProxy } from './systemProxy';
import { verifyNodeEnvironment } from './verifyNodeEnvironment';
import { addInstalledPaths, normalizePathKey, resolveWindowsRegistryPath } from './windowsPath';

export interface AgentEnvironmentDeps {
  place: ProgramPlace;
  systemProxy: SystemProxy;
  /** Returns the current model configuration. It names the compatibility proxy if the model needs it. */
  getCurrentApiConfig(): CoworkApiConfig | null;
}

const forwardSlashes = (file: string) => file.replaceAll('\\', '/');

/** Builds the environments of the gateway and of the tools. */
export class AgentEnvironment {
  private readonly log: CoworkLog;
  private readonly loginShellAnswer: Promise<string | null>;
  private loginShellPath: string | null = null;
  private gatewayEnv: Record<string, string> = {};
  private verified = false;

  /** Asks the login shell right away, so that the answer is there when it is needed. */
  constructor(private readonly deps: AgentEnvironmentDeps) {
    this.log = new CoworkLog(deps.place.userData);
    this.loginShellAnswer = askLoginShellPath(withoutPackageManagerRun(process.env));
    void this.loginShellAnswer.then(answer => {
      this.loginShellPath = answer;
    });
  }

  getCoworkLogPath(): string {
    return this.log.getCoworkLogPath();
  }

  /** Returns null until the shell has answered, or if it never does. */
  resolveUserShellPath(): string | null {
    return this.loginShellPath;
  }

  /** Returns a program that can run JavaScript files like Node.js. */
  getElectronNodeRuntimePath(): string {
    return process.execPath;
  }

  /** Returns the directory of the user's skills. */
  getSkillsRoot(): string {
    const named = [process.env.CRUBELAI_SKILLS_ROOT, process.env.SKILLS_ROOT].map(root => root?.trim() ?? '');
    const override = this.deps.place.packaged ? undefined : named.find(root => root && isDirectory(root));
    return override ?? path.join(this.deps.place.userData, 'SKILLs');
  }

  /** For Node.js tools. Contains no API key. */
  async getNodeToolEnv(): Promise<Record<string, string>> {
    return this.complete(withoutPackageManagerRun(process.env));
  }

  /** For the gateway, which passes it on to the agent's commands. So it must not contain the API key. */
  async getGatewayEnv(commandDir: string | null): Promise<Record<string, string>> {
    const env: Record<string, string> = { ...(await this.getNodeToolEnv()), ...this.skillsRootEnv() };
    const noProxy = mergeNoProxyValue(env.no_proxy, env.NO_PROXY);
    this.gatewayEnv = {
      ...env,
      ...completeProxyVariables(env),
      PATH: appendEnvPath(env.PATH, [commandDir]) ?? '',
      CODEX_HOME: path.join(this.deps.place.userData, 'codex'),
      no_proxy: noProxy,
      NO_PROXY: noProxy,
    };
    return this.gatewayEnv;
  }

  /** For tools that call the model themselves. Contains the API key. */
  async getEnhancedEnv(): Promise<Record<string, string>> {
    const config = this.deps.getCurrentApiConfig();
    const env = withoutPackageManagerRun(config ? buildEnvForConfig(config) : process.env);
    return this.complete({ ...env, ...this.skillsRootEnv() });
  }

  /** Logs the available tools, once per process. */
  verifyOnce(): void {
    if (this.verified) return;
    this.verified = true;
    void verifyNodeEnvironment(this.gatewayEnv, this.log);
  }

  /**
   * Returns the temporary directory inside the working directory, or the working directory itself if it can't be
   * created.
   */
  ensureCoworkTempDir(cwd: string): string {
    const directory = path.join(cwd, COWORK_TEMP_DIR_NAME);
    try {
      fs.mkdirSync(directory, { recursive: true });
      return directory;
    } catch (error) {
      console.error('[coworkUtil] scratch directory could not be created:', error);
      return cwd;
    }
  }

  private async complete(env: Record<string, string>): Promise<Record<string, string>> {
    await this.loginShellAnswer;
    if (process.platform === 'win32') {
      normalizePathKey(env);
      if (this.deps.place.packaged) addInstalledPaths(env, await resolveWindowsRegistryPath(runCommand));
    }
    this.applyPackagedEnvOverrides(env);
    // Has to be last, so that a proxy from the environment takes precedence.
    await this.deps.systemProxy.injectSystemProxyForSubprocess(env);
    return env;
  }

  private applyPackagedEnvOverrides(env: Record<string, string>): void {
    const { packaged, app, userData } = this.deps.place;
    const npmBinDir = packaged ? path.join(app, 'node_modules', 'npm', 'bin') : null;
    const shimDir = ensureElectronNodeShim(path.join(userData, 'cowork', 'bin'), npmBinDir, this.log);
    const found = mergeLoginShellPath(env.PATH, this.loginShellPath) ?? '';
    // Added at the end, so that the user's own Node.js takes precedence.
    env.PATH = [found, shimDir].filter(Boolean).join(path.delimiter);
    delete env.CRUBELAI_ELECTRON_PATH;
    if (!shimDir) return;
    env.CRUBELAI_NODE_SHIM_ACTIVE = '1';
    env.CRUBELAI_ELECTRON_PATH = forwardSlashes(this.getElectronNodeRuntimePath());
  }

  private skillsRootEnv() {
    const root = forwardSlashes(this.getSkillsRoot());
    return { SKILLS_ROOT: root, CRUBELAI_SKILLS_ROOT: root };
  }
}
