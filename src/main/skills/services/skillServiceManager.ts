/*
 * Starts, finds and stops one background server per skill folder, using a PID file in that folder
 * as memory between runs of the program. Starting goes through a fixed path: find the skill, check
 * that it is enabled, look for a live server, mend the runtime, then spawn. Starting, stopping and
 * the status all rest on the same check, which also refreshes the remembered PID. The server is
 * detached, so it ends only by itself or by a signal, not together with this program.
 */
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isAlive } from '@main/ground/isAlive';
import { runCommand } from '@main/ground/runCommand';
import { runProgram } from '@main/ground/runProgram';
import {
  isWebSearchDistOutdated,
  isWebSearchRuntimeHealthy,
  SERVER_ENTRY,
  WEB_SEARCH_SKILL_ID,
} from './webSearchFiles';

const TAG = '[SkillServices]';
const PID_FILE = '.server.pid';
const LOG_FILE = '.server.log';
const NPM_LIMIT_MS = 5 * 60_000;
const STOP_WAIT_MS = 2_000;
const HEALTH_URL = 'http://127.0.0.1:8923/api/health';
const HEALTH_LIMIT_MS = 3_000;

export interface SkillServiceDeps {
  /** Directories that may contain the skill, best first. */
  skillRoots: string[];
  /** Nothing of a skill may run that the user has switched off. */
  isEnabled(skillId: string): boolean;
  buildSkillEnv(): Promise<Record<string, string>>;
  resolveNodeRuntimeForSpawn(env: Record<string, string>): Promise<string>;
  resolveNodePackageCliCommand(name: 'npm'): { command: string; baseArgs: string[] };
  /** Restores the skill's files from the program's copy. Returns whether that was possible. */
  repairSkill(skillDir: string): Promise<boolean>;
}

/** Runs the server of the web-search skill, which the skill's scripts use. Nothing here throws. */
export class SkillServiceManager {
  /**
   * Null means unknown, not stopped: the next check then reads the PID file.
   */
  private webSearchPid: number | null = null;

  constructor(private readonly deps: SkillServiceDeps) {}

  async startAll(): Promise<void> {
    const skillPath = this.getWebSearchPath();
    if (!skillPath) {
      console.log(TAG, 'Web Search skill not found, skipping');
      return;
    }
    if (!this.deps.isEnabled(WEB_SEARCH_SKILL_ID)) {
      console.log(TAG, 'Web Search skill is switched off, skipping');
      return;
    }
    try {
      // Has to come before the spawn, or a server left by an earlier run would get a second one
      // beside it.
      if (await this.isWebSearchServiceRunning()) {
        console.log(TAG, 'Web Search service already running');
        return;
      }
      console.log(TAG, 'Starting Web Search Bridge Server...');
      const env = await this.deps.buildSkillEnv();
      // Throws if the runtime can't be mended, so no process is started from an incomplete skill.
      await this.ensureWebSearchRuntimeReady(skillPath, env);
      await this.startWebSearchServiceProcess(skillPath, env);
    } catch (error) {
      console.error(TAG, 'Failed to start Web Search service:', error);
    }
  }

  async stopAll(): Promise<void> {
    const skillPath = this.getWebSearchPath();
    if (!skillPath) return;
    try {
      if (!(await this.isWebSearchServiceRunning())) {
        console.log(TAG, 'Web Search service not running');
        return;
      }
      console.log(TAG, 'Stopping Web Search Bridge Server...');
      // Not null here, since the check above returns true only with a PID set.
      const pid = this.webSearchPid!;
      process.kill(pid, 'SIGTERM');
      fs.rmSync(path.join(skillPath, PID_FILE), { force: true });
      // At most 40 naps of 50 ms, which makes the 2,000 ms limit. The loop ends early once the
      // process is gone.
      for (let waited = 0; waited < STOP_WAIT_MS && isAlive(pid); waited += 50) await sleep(50);
      this.webSearchPid = null;
      console.log(TAG, 'Web Search Bridge Server stopped');
    } catch (error) {
      console.error(TAG, 'Failed to stop Web Search service:', error);
    }
  }

  async getStatus(): Promise<{ webSearch: boolean }> {
    return { webSearch: await this.isWebSearchServiceRunning() };
  }

  /**
   * Asks the server itself, while `getStatus` only looks at the process. A server that has just
   * been spawned can therefore be running and not yet healthy. A refused connection, a timeout and
   * an error status all count as false.
   */
  async checkWebSearchHealth(): Promise<boolean> {
    try {
      return (await fetch(HEALTH_URL, { signal: AbortSignal.timeout(HEALTH_LIMIT_MS) })).ok;
    } catch {
      return false;
    }
  }

  /**
   * The order of `skillRoots` decides: if two roots hold the skill, the earlier one is used for
   * its files, log and PID.
   */
  private getWebSearchPath(): string | undefined {
    return this.deps.skillRoots.map(root => path.join(root, WEB_SEARCH_SKILL_ID)).find(each => fs.existsSync(each));
  }

  /** The server outlives a crash of this program, which finds it again by its file. */
  private async isWebSearchServiceRunning(): Promise<boolean> {
    const skillPath = this.getWebSearchPath();
    // The file is read only if no PID is remembered. This is how a new manager takes over a server
    // that it did not start.
    this.webSearchPid ??= skillPath ? readPid(path.join(skillPath, PID_FILE)) : null;
    if (this.webSearchPid && isAlive(this.webSearchPid) && (await isServer(this.webSearchPid))) return true;
    // Forgets a dead or foreign PID, so that the next call reads the file again instead of testing
    // the same number.
    this.webSearchPid = null;
    return false;
  }

  private async startWebSearchServiceProcess(skillPath: string, env: Record<string, string>): Promise<void> {
    const node = await this.deps.resolveNodeRuntimeForSpawn(env);
    const log = fs.openSync(path.join(skillPath, LOG_FILE), 'a');
    try {
      // Output goes straight to the log file rather than through pipes, so the detached server
      // does not depend on this program to read it.
      const server = spawn(node, [path.join(skillPath, SERVER_ENTRY)], {
        cwd: skillPath,
        env: { ...env, CRUBELAI_ELECTRON_PATH: process.execPath },
        detached: true,
        stdio: ['ignore', log, log],
        windowsHide: true,
      });
      // A program that can't be executed is reported by an event, not by an exception of `spawn`.
      // Waiting for either event keeps a failed start from leaving a PID file behind.
      await new Promise((resolve, reject) => server.once('spawn', resolve).once('error', reject));
      // The code is 0 after a normal end and null after a signal, so neither causes a warning.
      server.once('exit', code => {
        if (code) console.warn(TAG, `Web Search Bridge Server ended with code ${code}; the reason is in its log`);
      });
      // Without this the running child would keep the event loop of this program alive.
      server.unref();
      fs.writeFileSync(path.join(skillPath, PID_FILE), `${server.pid}`);
      this.webSearchPid = server.pid!;
      console.log(
        TAG,
        `Web Search Bridge Server started (PID ${server.pid}) with ${node}; log: ${path.join(skillPath, LOG_FILE)}`,
      );
    } finally {
      // The child has its own copy of the descriptor. This one has to be closed after a failed
      // start as well.
      fs.closeSync(log);
    }
  }

  /**
   * Tries the cheapest remedy first: use the files as they are, restore them from the copy, then
   * install and, if needed, build with npm. Each npm command may take up to five minutes.
   */
  private async ensureWebSearchRuntimeReady(skillPath: string, env: Record<string, string>): Promise<void> {
    if (isWebSearchRuntimeHealthy(skillPath)) return;
    // A successful repair is not enough by itself, because the restored files may still fail the
    // health check.
    if ((await this.deps.repairSkill(skillPath)) && isWebSearchRuntimeHealthy(skillPath)) return;
    const npm = async (missing: string, ...args: string[]) => {
      const { command, baseArgs } = this.deps.resolveNodePackageCliCommand('npm');
      const options = { cwd: skillPath, env, timeoutMs: NPM_LIMIT_MS };
      // ENOENT becomes the message of the step that needed npm. Other errors, such as a timeout,
      // are passed on unchanged.
      const { code } = await runProgram(command, [...baseArgs, ...args], options).catch(error => {
        throw error.code === 'ENOENT' ? new Error(missing) : error;
      });
      if (code !== 0) throw new Error(`Command failed: npm ${args.join(' ')}`);
    };
    console.log(TAG, 'Installing/reparing web-search dependencies...');
    await npm('Web-search runtime is incomplete and npm is not available to repair it', 'install');
    // Checked after the install, so a build that is still up to date is not repeated.
    if (isWebSearchDistOutdated(skillPath)) {
      console.log(TAG, 'Compiling the web-search server...');
      await npm('Web-search dist files are missing/outdated and npm is not available to rebuild them', 'run', 'build');
    }
    if (!isWebSearchRuntimeHealthy(skillPath)) {
      throw new Error('Web-search runtime is still unhealthy after attempted repair');
    }
  }
}

/**
 * Gives null for a missing, empty or non-numeric file. Zero becomes null too, which matters
 * because signalling PID 0 would reach this program's own process group.
 */
function readPid(file: string): number | null {
  try {
    return Number.parseInt(fs.readFileSync(file, 'utf8').trim(), 10) || null;
  } catch {
    return null;
  }
}

/** The system may have given the number to another program since. */
async function isServer(pid: number): Promise<boolean> {
  // A command line that can't be read counts as foreign. The process is then left alone rather
  // than signalled by mistake.
  const commandLine = await readCommandLine(pid).catch(() => '');
  // Windows paths have backslashes: `web-search\dist\server\index.js` has to become
  // `web-search/dist/server/index.js` before the entry can be found in it.
  return commandLine.replaceAll('\\', '/').includes(SERVER_ENTRY);
}

async function readCommandLine(pid: number): Promise<string> {
  // Linux separates the arguments with NUL characters. The search still works, as the entry path
  // lies within a single argument.
  if (process.platform === 'linux') return fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  const options = { timeoutMs: 5_000 };
  if (process.platform !== 'win32') return runCommand('ps', ['-p', `${pid}`, '-o', 'command='], options);
  const script = `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").CommandLine`;
  return runCommand('powershell', ['-NoProfile', '-Command', script], options);
}
