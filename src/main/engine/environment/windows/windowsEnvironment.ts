import path from 'node:path';
import { shippedGitRoot } from '@main/ground/windowsGit';
import type { ProgramPlace } from '../../installation/runtimeDirectory';
import { ensureWindowsBashUtf8InitScript } from './bashInit';
import { getWindowsGitToolDirs, resolveWindowsGitBashPath } from './gitBash';
import { type PythonResult, PythonRuntime } from './pythonRuntime';
import { resolveWindowsRegistryPath } from './registry';
import {
  ensureWindowsBashBootstrapPath,
  ensureWindowsOriginalPath,
  ensureWindowsSystemEnvVars,
  ensureWindowsSystemPathEntries,
  mergeWindowsPath,
  singleWindowsPathToPosix,
  usualNodeFolders,
} from './searchPath';
import type { WindowsSystem } from './system';

/** What only Windows needs: a bash and Python for the agent's commands, and search paths that are up to date. */
export class WindowsEnvironment {
  private readonly registryPath: Promise<string | null>;
  private readonly gitBash: Promise<string | null>;
  private readonly python: PythonRuntime;
  private readonly pythonReady: Promise<PythonResult>;

  /** Asks right away and only once. What is installed later is found after a restart. */
  constructor(
    private readonly place: ProgramPlace,
    private readonly system: WindowsSystem,
  ) {
    this.registryPath = resolveWindowsRegistryPath(system);
    this.gitBash = resolveWindowsGitBashPath(system, shippedGitRoot(place));
    this.python = new PythonRuntime(place);
    this.pythonReady = this.python.ensurePythonRuntimeReady();
    void this.pythonReady.then(async ({ success }) => {
      // Can take a minute, and only few commands need it.
      if (success) await this.python.ensurePythonPipReady();
    });
  }

  /** Completes an environment whose own entries take precedence over what is added. */
  async complete(env: Record<string, string>): Promise<void> {
    const { exists, log, env: own } = this.system;
    const [registryPath, gitBash] = await Promise.all([this.registryPath, this.gitBash, this.pythonReady]);
    ensureWindowsSystemEnvVars(env, own);
    // Before the system's folders, whose `bash` belongs to the Linux subsystem.
    const gitFolders = gitBash ? getWindowsGitToolDirs(gitBash, exists) : [];
    env.PATH = mergeWindowsPath(...gitFolders, env.PATH, registryPath, usualNodeFolders(env));
    ensureWindowsSystemPathEntries(env, exists);
    this.python.appendPythonRuntimeToEnv(env);
    ensureWindowsBashBootstrapPath(env);
    ensureWindowsOriginalPath(env);
    const script = ensureWindowsBashUtf8InitScript(path.join(this.place.userData, 'cowork', 'bin'), log);
    if (script) env.BASH_ENV = singleWindowsPathToPosix(script);
  }
}
