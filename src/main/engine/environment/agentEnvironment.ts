import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';
import { runProgram } from '@main/ground/runProgram';
import { buildEnvForConfig, type CoworkApiConfig } from '@main/providers';
import { COWORK_TEMP_DIR_NAME } from '@shared/cowork/constants';
import type { ProgramPlace } from '../installation/runtimeDirectory';
import { CoworkLog } from './coworkLog';
import { askLoginShellPath } from './loginShell';
import { ensureElectronNodeShim } from './nodeShims';
import { mergeLoginShellPath, mergeNoProxyValue, withoutPackageManagerRun } from './pathList';
import { completeProxyVariables, type SystemProxy } from './systemProxy';
import { verifyNodeEnvironment } from './verifyNodeEnvironment';
import { normalizePathKey } from './windows/searchPath';
import { WindowsEnvironment } from './windows/windowsEnvironment';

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
  private readonly windows: WindowsEnvironment | null;
  private readonly loginShellPath: Promise<string | null> | null;
  private gatewayEnv: Record<string, string> = {};
  private verified = false;

  /** Asks the system right away, so that the answers are there when they are needed. */
  constructor(private readonly deps: AgentEnvironmentDeps) {
    this.log = new CoworkLog(deps.place.userData);
    this.windows = deps.place.platform === 'win32' ? this.askWindows() : null;
    this.loginShellPath = this.windows ? null : askLoginShellPath(withoutPackageManagerRun(process.env));
  }

  getCoworkLogPath(): string {
    return this.log.getCoworkLogPath();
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
    const clean = withoutPackageManagerRun(process.env);
    const env = await this.complete({ ...clean, ...this.skillsRootEnv() }, commandDir);
    const noProxy = mergeNoProxyValue(env.no_proxy, env.NO_PROXY);
    this.gatewayEnv = {
      ...env,
      ...completeProxyVariables(env),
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

  /** Commands in `commandDir` take precedence over all others. */
  private async complete(env: Record<string, string>, commandDir?: string | null): Promise<Record<string, string>> {
    const { delimiter } = this.windows ? path.win32 : path.posix;
    if (this.windows) normalizePathKey(env);
    const found = mergeLoginShellPath(env.PATH, await this.loginShellPath);
    const shimDir = this.addNodeShims(env);
    // The shims come after the user's own Node.js.
    env.PATH = [commandDir, found, shimDir].filter(Boolean).join(delimiter);
    await this.windows?.complete(env);
    // Has to be last, so that a proxy from the environment takes precedence.
    await this.deps.systemProxy.injectSystemProxyForSubprocess(env);
    return env;
  }

  /** Returns the directory of the shims, or null if there are none. */
  private addNodeShims(env: Record<string, string>): string | null {
    const { packaged, app, userData, platform } = this.deps.place;
    const npmBinDir = packaged ? path.join(app, 'node_modules', 'npm', 'bin') : null;
    const shimDir = ensureElectronNodeShim(path.join(userData, 'cowork', 'bin'), npmBinDir, platform, this.log);
    delete env.CRUBELAI_ELECTRON_PATH;
    if (!shimDir) return null;
    env.CRUBELAI_NODE_SHIM_ACTIVE = '1';
    env.CRUBELAI_ELECTRON_PATH = forwardSlashes(this.getElectronNodeRuntimePath());
    if (npmBinDir) env.CRUBELAI_NPM_BIN_DIR = npmBinDir;
    return shimDir;
  }

  private askWindows(): WindowsEnvironment {
    return new WindowsEnvironment(this.deps.place, {
      env: process.env,
      run: runProgram,
      exists: fs.existsSync,
      log: (...line) => this.log.coworkLog(...line),
    });
  }

  private skillsRootEnv() {
    const root = forwardSlashes(this.getSkillsRoot());
    return { SKILLS_ROOT: root, CRUBELAI_SKILLS_ROOT: root };
  }
}
