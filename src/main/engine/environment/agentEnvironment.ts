import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';
import { buildEnvForConfig, type CoworkApiConfig } from '@main/providers';
import { COWORK_TEMP_DIR_NAME } from '@shared/cowork/constants';
import type { ProgramPlace } from '../installation/runtimeDirectory';
import { CoworkLog } from './coworkLog';
import { askLoginShellPath } from './loginShell';
import { ensureElectronNodeShim } from './nodeShims';
import { appendEnvPath, mergeLoginShellPath, mergeNoProxyValue, withoutPackageManagerRun } from './pathList';
import { completeProxyVariables, type SystemProxy } from './systemProxy';
import { verifyNodeEnvironment } from './verifyNodeEnvironment';

export interface AgentEnvironmentDeps {
  place: ProgramPlace;
  systemProxy: SystemProxy;
  /** The model configuration in use, reached through the compatibility proxy where the model needs it. */
  getCurrentApiConfig(): CoworkApiConfig | null;
}

const forwardSlashes = (file: string) => file.replaceAll('\\', '/');

/** Prepares the environments of the gateway and of the tools that the agent and the program run. */
export class AgentEnvironment {
  private readonly log: CoworkLog;
  private readonly loginShellAnswer: Promise<string | null>;
  private loginShellPath: string | null = null;
  private gatewayEnv: Record<string, string> = {};
  private verified = false;

  /** Asks the login shell at once: by the time somebody needs the answer it is there. */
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

  /** Null while the shell has not answered yet, or when it did not. */
  resolveUserShellPath(): string | null {
    return this.loginShellPath;
  }

  /** A program that runs a script file as Node.js does. */
  getElectronNodeRuntimePath(): string {
    return process.execPath;
  }

  /** Where the user's skills lie. */
  getSkillsRoot(): string {
    const named = [process.env.CRUBELAI_SKILLS_ROOT, process.env.SKILLS_ROOT].map(root => root?.trim() ?? '');
    const override = this.deps.place.packaged ? undefined : named.find(root => root && isDirectory(root));
    return override ?? path.join(this.deps.place.userData, 'SKILLs');
  }

  /** For node tools. Carries no model and no key. */
  async getNodeToolEnv(): Promise<Record<string, string>> {
    return this.complete(withoutPackageManagerRun(process.env));
  }

  /** For the gateway, which hands it on to the commands of the agent: never with the model's key. */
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

  /** For tools that call the model themselves. */
  async getEnhancedEnv(): Promise<Record<string, string>> {
    const config = this.deps.getCurrentApiConfig();
    const env = withoutPackageManagerRun(config ? buildEnvForConfig(config) : process.env);
    return this.complete({ ...env, ...this.skillsRootEnv() });
  }

  /** Writes down once per process what the agent's commands find. */
  verifyOnce(): void {
    if (this.verified) return;
    this.verified = true;
    void verifyNodeEnvironment(this.gatewayEnv, this.log);
  }

  /** A scratch directory inside the working directory; the working directory itself when there can be none. */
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
    this.applyPackagedEnvOverrides(env);
    // Last, so that a proxy that the environment names already is kept.
    await this.deps.systemProxy.injectSystemProxyForSubprocess(env);
    return env;
  }

  private applyPackagedEnvOverrides(env: Record<string, string>): void {
    const { packaged, app, userData } = this.deps.place;
    const npmBinDir = packaged ? path.join(app, 'node_modules', 'npm', 'bin') : null;
    const shimDir = ensureElectronNodeShim(path.join(userData, 'cowork', 'bin'), npmBinDir, this.log);
    const found = mergeLoginShellPath(env.PATH, this.loginShellPath) ?? '';
    // The shims come last: a user's own node wins.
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
